/** A page where its site is clear from the context: "/services/gas" */
export function pagePath(url: string): string {
  const page = URL.parse(url);
  return page ? page.pathname + page.search || '/' : url;
}

/** A page in a table of one Search Console property. A page on another host keeps that host in front. */
export function propertyPageLabel(raw: string, property?: string | null): string {
  const page = URL.parse(raw);
  const host = property ? propertyHost(property) : null;
  if (!page || host === undefined) return raw;
  const label = (page.host === host ? '' : page.host) + page.pathname + page.search;
  return label === '/' ? 'Home page' : label;
}

/** Undefined when the property is no address. */
function propertyHost(property: string): string | undefined {
  const domain = /^sc-domain:(.*)/s.exec(property);
  return domain ? domain[1] : URL.parse(property)?.host;
}
