/** The exact path that a page can be watched by: of a path itself, or of an address on the site. Null for all else. */
export function safePath(value: string, siteUrl?: string): string | null {
  if (/[?#\\\s]|^\/\//.test(value)) return null;
  const isPath = value.startsWith('/');
  const page = URL.parse(value, isPath ? 'https://site.invalid' : undefined);
  if (!page) return null;
  // Written back, anything that the syntax of addresses would change reads otherwise.
  if (isPath) return page.pathname === value ? value : null;
  const isOnSite = siteUrl !== undefined && page.origin === URL.parse(siteUrl)?.origin;
  return isOnSite && !page.username && !page.password && page.href === value ? page.pathname : null;
}
