/** The bare lower-case host of a domain or web address, without "www."; empty text when there is none. */
export function normalizeDomain(value: string | null | undefined): string {
  const text = (value ?? '').trim().toLowerCase();
  if (text === '') return '';
  const host = hostOf(text) ?? text.split('/', 1)[0]!;
  return host.replace(/(?<!\.)\.+$/, '').replace(/^www\./, '');
}

function hostOf(text: string): string | null {
  return URL.parse(text.includes('://') ? text : `https://${text}`)?.hostname ?? null;
}

/** One spelling for a search keyword, whatever its case and blanks. */
export function normalizeKeyword(keyword: string): string {
  return keyword.trim().toLowerCase().replace(/\s+/g, ' ');
}
