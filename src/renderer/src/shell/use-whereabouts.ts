import { useMemo, useState } from 'react';
import type { InboxSettingsTab, InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { useAppLinkOpen, useNotificationOpen } from '../navigation/open-from-outside.ts';
import type { AnyTarget } from '../navigation/place.ts';
import { useRevealFocus } from '../navigation/reveal-focus.ts';
import { useHashNavigation } from '../navigation/use-hash-navigation.ts';
import type { SettingsGroupId } from '../screens/settings/groups.ts';
import {
  atDestination,
  atSettings,
  atSite,
  atTarget,
  currentTarget,
  type Destination,
  START,
  type Whereabouts,
} from './whereabouts.ts';

export type Places = ReturnType<typeof useWhereabouts>;

/** Where the owner is, and every way to get elsewhere: through the window, its address, links and notifications. */
export function useWhereabouts(firstSiteUid: string | null) {
  const [at, setAt] = useState(START);
  const current = useMemo(() => currentTarget(at, firstSiteUid), [at, firstSiteUid]);
  const ways = useMemo(() => {
    const change = (part: Partial<Whereabouts>) => setAt((before) => ({ ...before, ...part }));
    return {
      navigate: (to: Destination) => setAt((before) => atDestination(before, to)),
      openSite: (siteUid: string, lens: InboxSiteLens = 'timeline') =>
        setAt((before) => atSite(before, siteUid, lens)),
      openSettings: (where: SettingsGroupId | InboxSettingsTab) =>
        setAt((before) => atSettings(before, where)),
      openTarget: (target: AnyTarget, opportunityUrl?: string) =>
        setAt((before) => atTarget(before, target, firstSiteUid, opportunityUrl)),
      addSite: () =>
        setAt((before) => ({ ...atDestination(before, 'portfolio'), openAddSiteOnPortfolio: true })),
      /** Changes only what its name says: for the pickers and tabs within a screen. */
      change,
    };
  }, [firstSiteUid]);

  useHashNavigation(current, ways.openTarget);
  useNotificationOpen(ways.openTarget);
  useAppLinkOpen(ways.openTarget);
  useRevealFocus(at.focusRequest && { focus: at.focusRequest.target.focus, nonce: at.focusRequest.nonce });

  return { ...at, siteUid: at.siteUid ?? firstSiteUid, current, ...ways };
}
