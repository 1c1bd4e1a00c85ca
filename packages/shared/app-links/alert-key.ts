import { isAlertKind } from '../alert-kinds.ts';
import { isSiteUid } from '../site-uid.ts';

const MAX_LENGTH = 2048;

/** What `encodeURIComponent` writes. */
const KEY_PART_RE = /^[A-Za-z0-9\-_.!~*'()%]+$/;

/** Whether this is the key of an alert of that site: its kind, the site, and what else tells it apart, encoded. */
export function isAlertKeyFor(value: unknown, siteUid: string): value is string {
  if (typeof value !== 'string' || value.length > MAX_LENGTH) return false;
  const [kind, site, ...parts] = value.split(':');
  return (
    isAlertKind(kind) &&
    site === siteUid &&
    isSiteUid(site) &&
    parts.every((part) => KEY_PART_RE.test(part) && decodeUriPart(part) !== null)
  );
}

/** The decoded text, or null when it was not encoded properly. */
export function decodeUriPart(part: string): string | null {
  try {
    return decodeURIComponent(part);
  } catch {
    return null;
  }
}
