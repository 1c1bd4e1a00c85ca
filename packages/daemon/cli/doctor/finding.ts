/** What one of the doctor's checks found. */
export interface Finding {
  about: string;
  /** A note is worth knowing, and nothing is wrong. */
  state: 'ok' | 'note' | 'problem';
  text: string;
  /** What helps, or tells more. */
  next: string[];
}

export function finding(
  state: Finding['state'],
  about: string,
  text: string,
  ...next: (string | null | undefined)[]
): Finding {
  return { about, state, text, next: next.filter((line) => typeof line === 'string') };
}
