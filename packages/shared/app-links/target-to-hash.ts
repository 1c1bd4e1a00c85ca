import type { InboxTarget } from '../daemon-registry/outputs/inbox.ts';

/** The window's address of a place. */
export function targetToHash(target: InboxTarget): string {
  const query = new URLSearchParams();
  if (target.view === 'settings' && target.siteUid) query.set('site', target.siteUid);
  if (target.focus) query.set('focus', target.focus);
  return `#${targetPath(target)}${query.size > 0 ? `?${query}` : ''}`;
}

function targetPath(target: InboxTarget): string {
  switch (target.view) {
    case 'site':
      return `/site/${encodeURIComponent(target.siteUid)}/${target.lens}`;
    case 'settings':
      return `/settings/${target.tab}`;
    default:
      return `/${target.view}`;
  }
}
