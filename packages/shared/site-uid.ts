/** Time-ordered, as `uuidv7` makes them. */
export const SITE_UID_RE = /^[0-9a-f]{8}-[0-9a-f]{4}-7[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

export function isSiteUid(value: unknown): value is string {
  return typeof value === 'string' && SITE_UID_RE.test(value);
}
