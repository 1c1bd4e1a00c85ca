/** What one of the doctor's checks found. */
export interface Finding {
  /** A note is worth knowing, and nothing is wrong. */
  state: 'ok' | 'note' | 'problem';
  text: string;
  /** What helps, or tells more. */
  next: string[];
}

export function found(
  state: Finding['state'],
  text: string,
  ...next: (string | null | undefined)[]
): Finding {
  return { state, text, next: next.filter((line) => typeof line === 'string') };
}
