/** For a property list, which leaves apostrophes as they are. */
export function plistEscape(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}

export function xmlEscape(text: string): string {
  return plistEscape(text).replaceAll("'", '&apos;');
}
