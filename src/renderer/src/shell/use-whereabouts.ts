import { useCallback, useMemo, useState } from 'react';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { useAppLinkOpen, useNotificationOpen } from '../navigation/open-from-outside.ts';
import type { OpenTarget } from '../navigation/open-target.ts';
import { useRevealFocus } from '../navigation/reveal-focus.ts';
import { useHashNavigation } from '../navigation/use-hash-navigation.ts';
import { atDestination, atTarget, currentTarget, type Destination, START } from './whereabouts.ts';

/** Where the owner is, and every way to get elsewhere: through the window, its address, links and notifications. */
export function useWhereabouts(firstSiteUid: string | null) {
  const [at, setAt] = useState(START);
  const current = useMemo(() => currentTarget(at, firstSiteUid), [at, firstSiteUid]);
  const openTarget = useCallback<OpenTarget>((target) => setAt((before) => atTarget(before, target)), []);
  const openSite = useCallback(
    (siteUid: string, lens: InboxSiteLens = 'timeline') =>
      openTarget({ view: 'site', siteUid, lens, focus: null }),
    [openTarget],
  );
  const navigate = useCallback((to: Destination) => setAt((before) => atDestination(before, to)), []);

  useHashNavigation(current, openTarget);
  useNotificationOpen(openTarget);
  useAppLinkOpen(openTarget);
  useRevealFocus(at.focusRequest && { focus: at.focusRequest.target.focus, nonce: at.focusRequest.nonce });

  return { ...at, current, openTarget, openSite, navigate };
}
