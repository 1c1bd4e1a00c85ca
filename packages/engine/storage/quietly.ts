/** Runs a step of cleaning up, whose own failure must not hide what led to it. */
export function quietly(step: () => void): void {
  try {
    step();
  } catch {
    // This only cleans up after a failure, and that failure is what gets reported.
  }
}
