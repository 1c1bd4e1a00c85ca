/** A page as a sentence names it. */
export function pageName(url: string): string {
  const page = URL.parse(url);
  const path = page ? page.pathname + page.search : url;
  return path === '/' ? 'the home page' : path;
}
