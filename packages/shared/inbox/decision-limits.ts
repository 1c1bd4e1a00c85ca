/** How far an Inbox entry can be put aside. What means that data has stopped must not be forgotten. */

/** The longest snooze, in days */
export function snoozeLimit(dataStopped: boolean): number {
  return dataStopped ? 14 : 365;
}

/** Why an entry of stopped data isn't dismissed, by the label of its kind */
export function dismissRefusal(label: string): string {
  return `“${label}” means data has stopped, so it can be snoozed but not dismissed until it is fixed.`;
}
