/** A pasted key without the blanks around it, and without the invisible signs that are copied along from web pages. */
export function keyAlone(pasted: string): string {
  return pasted.replace(/\p{Cf}/gu, '').trim();
}
