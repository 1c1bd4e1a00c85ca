/** Every text and number in a value of any form. */
export function textsIn(value: unknown): string[] {
  if (value === null || typeof value !== 'object') return value === null ? [] : [String(value)];
  return Object.values(value).flatMap(textsIn);
}
