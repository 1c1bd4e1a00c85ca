/** Something that a text says, where it stands. */
export interface Said {
  /** As it is written. */
  extracted: string;
  /** One spelling for the same, however it is written. */
  value: string;
  start: number;
  end: number;
}

/** Finds what a text says in one way. What has no value isn't that. */
export function findSaid(
  text: string,
  pattern: RegExp,
  toValue: (found: RegExpExecArray, before: string) => string | null,
): Said[] {
  return [...text.matchAll(pattern)].flatMap((found) => {
    const { index: start, 0: written } = found;
    const value = toValue(found, text.slice(Math.max(start - 80, 0), start));
    if (value === null) return [];
    return { extracted: written.replaceAll(/\s+/g, ' ').trim(), value, start, end: start + written.length };
  });
}
