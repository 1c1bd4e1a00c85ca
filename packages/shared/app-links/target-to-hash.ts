import type { InboxTarget } from '../daemon-registry/outputs/inbox.ts';

/** The window's address of a place. */
export function targetToHash(target: InboxTarget): string {
  const { focus } = target;
  return hashRoute(
    targetPath(target),
    target.view === 'settings' ? { site: target.siteUid, focus } : { focus },
  );
}

/** An address in the window. Parameters that hold nothing are left out. */
export function hashRoute(path: string, parameters: Record<string, string | null>): string {
  const given = Object.entries(parameters).filter((entry): entry is [string, string] => Boolean(entry[1]));
  // The two signs that form encoding leaves, and that no address from outside the window may hold.
  const query = new URLSearchParams(given).toString().replaceAll('+', '%20').replaceAll('*', '%2A');
  return `#${path}${query && `?${query}`}`;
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
