/** Neither browsers nor search engines are sure to follow a longer one. */
export const LONGEST_ADDRESS = 2_048;

/**
 * What a page's links are relative to by its "base" element. Null where that names no address, or one that is too long:
 * each link would repeat it.
 */
export function pageBase(href: string | undefined, address: string): string | null {
  return href && href.length <= LONGEST_ADDRESS ? (URL.parse(href, address)?.href ?? null) : null;
}
