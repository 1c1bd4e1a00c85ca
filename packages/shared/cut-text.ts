/** The text, or its beginning with an ellipsis when it is longer than that. */
export function cutText(text: string, mostCharacters: number): string {
  return text.length > mostCharacters ? `${beginningOf(text, mostCharacters - 1)}…` : text;
}

/** Half of a character at the end, as of an emoji, would be shown as a question mark. */
export function beginningOf(text: string, mostCharacters: number): string {
  return text.slice(0, mostCharacters).replace(/[\uD800-\uDBFF]$/, '');
}
