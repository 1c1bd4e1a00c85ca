import { DEEP_LINK_SCHEME } from '../brand.ts';
import type { InboxTarget } from '../daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '../inbox/inbox-focus.ts';
import { SITE_HEALTH_CHECK_KEYS, type SiteHealthCheckKey } from '../inbox/inbox-vocabulary.ts';
import { isSiteUid } from '../site-uid.ts';
import { decodeUriPart, isAlertKeyFor } from './alert-key.ts';

/** The places that a link from outside the application may open. */
export type AppLink =
  | { kind: 'inbox' }
  | { kind: 'digest' }
  | { kind: 'site'; siteUid: string }
  | { kind: 'check'; siteUid: string; check: SiteHealthCheckKey }
  | { kind: 'alert'; siteUid: string; alertKey: string };

const MAX_LENGTH = 2048;
const LINK_RE = new RegExp(`^${DEEP_LINK_SCHEME}://([A-Z0-9\\-_.!~*'()%/]+)$`, 'i');

/** Reads a link that anybody may have written: null for all that is not exactly one of ours. */
export function parseAppLink(raw: unknown): AppLink | null {
  if (typeof raw !== 'string' || raw.length > MAX_LENGTH) return null;
  const segments = LINK_RE.exec(raw)?.[1]?.replace(/\/$/, '').split('/') ?? [];
  const [place, second, third, fourth = ''] = segments;
  if (place === 'inbox') {
    if (segments.length === 1) return { kind: 'inbox' };
    return segments.length === 2 && second === 'digest' ? { kind: 'digest' } : null;
  }
  if (place !== 'site' || !isSiteUid(second)) return null;
  if (segments.length === 2) return { kind: 'site', siteUid: second };
  if (segments.length !== 4) return null;
  if (third === 'check') {
    const check = SITE_HEALTH_CHECK_KEYS.find((key) => key === fourth);
    return check ? { kind: 'check', siteUid: second, check } : null;
  }
  const alertKey = third === 'alert' ? decodeUriPart(fourth) : null;
  return isAlertKeyFor(alertKey, second) ? { kind: 'alert', siteUid: second, alertKey } : null;
}

/** The link that `parseAppLink` reads as this place. */
export function linkTo(link: AppLink): string {
  return `${DEEP_LINK_SCHEME}://${pathTo(link)}`;
}

export function appLinkTarget(link: AppLink): InboxTarget {
  switch (link.kind) {
    case 'inbox':
      return { view: 'inbox', focus: null };
    case 'digest':
      return { view: 'inbox', focus: inboxFocus.digest };
    case 'site':
      return siteTarget(link.siteUid, null);
    case 'check':
      return siteTarget(link.siteUid, inboxFocus.check(link.check));
    case 'alert':
      return siteTarget(link.siteUid, inboxFocus.alert(link.alertKey));
  }
}

/** The arguments that claim to be links, valid or not. */
export function appLinkArguments(argv: readonly unknown[]): string[] {
  return argv.filter(
    (argument): argument is string =>
      typeof argument === 'string' && argument.toLowerCase().startsWith(`${DEEP_LINK_SCHEME}:`),
  );
}

function siteTarget(siteUid: string, focus: string | null): InboxTarget {
  return { view: 'site', siteUid, lens: 'timeline', focus };
}

function pathTo(link: AppLink): string {
  switch (link.kind) {
    case 'inbox':
      return 'inbox';
    case 'digest':
      return 'inbox/digest';
    case 'site':
      return `site/${link.siteUid}`;
    case 'check':
      return `site/${link.siteUid}/check/${link.check}`;
    case 'alert':
      return `site/${link.siteUid}/alert/${encodeURIComponent(link.alertKey)}`;
  }
}
