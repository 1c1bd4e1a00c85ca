import type { InboxTarget } from '../daemon-registry/outputs/inbox.ts';
import { INBOX_SETTINGS_TABS, INBOX_SITE_LENSES, WORKSPACE_SCREENS } from '../inbox/inbox-vocabulary.ts';
import { decodeUriPart } from './alert-key.ts';

/** The place that an address of the window names: null for all that `targetToHash` doesn't write. */
export function hashToTarget(hash: string): InboxTarget | null {
  const { path, parameters } = splitHash(hash);
  if (!path.startsWith('/')) return null;
  const segments = path.split('/').filter(Boolean).map(decodeUriPart);
  if (segments.includes(null)) return null;
  const [view, second, third] = segments;
  const focus = parameters.get('focus') || null;
  switch (view) {
    case 'site': {
      const lens = INBOX_SITE_LENSES.find((known) => known === third);
      return second && lens ? { view, siteUid: second, lens, focus } : null;
    }
    case 'settings': {
      const tab = INBOX_SETTINGS_TABS.find((known) => known === second);
      return tab ? { view, tab, siteUid: parameters.get('site') || null, focus } : null;
    }
    default: {
      const screen = WORKSPACE_SCREENS.find((known) => known === view);
      return screen && segments.length === 1 ? { view: screen, focus } : null;
    }
  }
}

export function splitHash(hash: string): { path: string; parameters: URLSearchParams } {
  const [path = '', query] = hash.replace(/^#/, '').split('?');
  return { path, parameters: new URLSearchParams(query) };
}
