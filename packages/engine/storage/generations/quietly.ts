/** Runs a step of cleaning up, whose own failure must not hide what led to it. */
export function quietly(step: () => void): void {
  try {
    step();
  } catch {
    // What led here is reported instead.
  }
}
