/** The time zone of everything that has none of its own: this computer's. */
export function workspaceTimeZone(): string {
  // Lists ask for each of their rows, and `Intl` would take a tenth of a millisecond every time.
  return Temporal.Now.timeZoneId();
}

/**
 * Node asks the system for its time zone once, and the service may run for months. To take TZ out of the environment has
 * it ask again, also where it wasn't there.
 */
export function followComputerTimeZone(): void {
  if (process.env.TZ === undefined) delete process.env.TZ;
}
