/** A machine key as words: "v_quick_wins" reads "quick wins". */
export function keyToWords(key: string): string {
  return key.replace(/^v_/, '').replace(/[_-]+/g, ' ').replace(/\s+/g, ' ').trim();
}

export function upperFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
