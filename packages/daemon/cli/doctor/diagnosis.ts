/** What one of the doctor's checks found. */
export interface Diagnosis {
  /** A note is worth knowing, and nothing is wrong. */
  state: 'ok' | 'note' | 'problem';
  text: string;
  /** What helps, or tells more. */
  next: string[];
}

export function found(
  state: Diagnosis['state'],
  text: string,
  ...next: (string | null | undefined)[]
): Diagnosis {
  return { state, text, next: next.filter((line) => typeof line === 'string') };
}
