/** How assistants number their sources: "[1] https://…", "2. …" */
const MARK = /^(?:\[\d+\]:?\s*|(?:\d+[.)]|[-*•–])\s+)/;

/** The addresses of a typed list. A comma parts two of them only where the next one begins: it can stand in one, too. */
export function citedAddresses(text: string): string[] {
  return text
    .split(/[\r\n]+|,+(?=\s|https?:\/\/|$)/i)
    .map((address) => address.trim().replace(MARK, ''))
    .filter(Boolean);
}
