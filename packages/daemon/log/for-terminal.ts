/** Names, web pages and other services' answers must not be able to steer the terminal that shows them. */
export function forTerminal(text: string): string {
  return text.replace(/[\p{Cc}--[\n\t]]/gv, '');
}
