/** The time zone of everything that has none of its own: this computer's. */
export function workspaceTimeZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone;
}
