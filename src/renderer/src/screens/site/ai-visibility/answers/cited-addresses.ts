/** How assistants number their sources: "[1] https://…", "2. …" */
const MARK = /^(?:\[\d+\]:?\s*|(?:\d+[.)]|[-*•–])\s+)/;
/** What pages are called there: "[Title](https://…)", or "https://… "Title"". */
const TITLES = /\[[^\]\n]*\](?=\()|\s"[^"\n]*"/g;

/** The addresses of a typed list. A comma parts two of them only where the next one begins: it can stand in one, too. */
export function citedAddresses(text: string): string[] {
  return text
    .replaceAll(TITLES, '')
    .split(/[\r\n]+|,+(?=\s|https?:\/\/|$)/i)
    .map((address) =>
      address
        .trim()
        .replace(MARK, '')
        .replace(/^\((.+)\)$/, '$1'),
    )
    .filter(Boolean);
}
