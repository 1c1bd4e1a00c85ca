/** A short name made from a domain or a name, for a site that was given none. */
export function slugify(text: string): string {
  const slug = text
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .replace(/^www\./, '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return slug.slice(0, 64) || 'site';
}
