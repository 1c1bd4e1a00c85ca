/** Runs a step whose failure changes nothing for whoever takes it, such as one that cleans up after another failure. */
export function quietly(step: () => void): void {
  try {
    step();
  } catch {}
}
