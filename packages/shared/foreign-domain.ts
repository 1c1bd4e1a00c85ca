/** Endings that belong to a country and are chosen anywhere, for how they read. */
const CHOSEN_ANYWHERE: ReadonlySet<string> = new Set(['ai', 'cc', 'co', 'io', 'me', 'tv']);

/**
 * Whether a site's domain is another country's than Australia. Each site is entered as Australian, so its address alone
 * tells of an owner abroad.
 */
export function hasForeignDomain({ url }: { url: string }): boolean {
  const ending = URL.parse(url)?.hostname.split('.').at(-1) ?? '';
  return /^[a-z]{2}$/.test(ending) && ending !== 'au' && !CHOSEN_ANYWHERE.has(ending);
}
