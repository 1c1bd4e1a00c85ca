import { useMemo, useState } from 'react';
import type { InboxSettingsTab, InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { useAppLinkOpen, useNotificationOpen } from '../navigation/open-from-outside.ts';
import type { AnyTarget } from '../navigation/place.ts';
import { useRevealFocus } from '../navigation/reveal-focus.ts';
import { readHashTarget, useHashNavigation } from '../navigation/use-hash-navigation.ts';
import { useSteadyFirst } from '../navigation/use-steady-first.ts';
import type { SettingsGroupId } from '../screens/settings/groups.ts';
import {
  atDestination,
  atSettings,
  atSite,
  atTarget,
  currentTarget,
  type Destination,
  leaving,
  startAt,
  type Whereabouts,
} from './whereabouts.ts';

export type Places = ReturnType<typeof useWhereabouts>;

/** Where the owner is, and every way to get elsewhere: through the window, its address, links and notifications. */
export function useWhereabouts(siteIds: ReadonlySet<string> | undefined) {
  const firstSiteUid = useSteadyFirst(siteIds && [...siteIds]);
  const [at, setAt] = useState(() => startAt(readHashTarget()));
  const current = useMemo(() => currentTarget(at, firstSiteUid), [at, firstSiteUid]);
  const ways = useMemo(() => {
    const go = (to: Destination, way: (from: Whereabouts) => Whereabouts) =>
      setAt((before) => way(leaving(before, to, siteIds)));
    return {
      navigate: (to: Destination) => go(to, (from) => atDestination(from, to)),
      openSite: (siteUid: string, lens: InboxSiteLens = 'timeline') =>
        setAt((before) => atSite(before, siteUid, lens)),
      openSettings: (where: SettingsGroupId | InboxSettingsTab) =>
        go('settings', (from) => atSettings(from, where)),
      openTarget: (target: AnyTarget, opportunityUrl?: string) =>
        go(target.view, (from) => atTarget(from, target, firstSiteUid, opportunityUrl)),
      addSite: () =>
        go('portfolio', (from) => ({ ...atDestination(from, 'portfolio'), openAddSiteOnPortfolio: true })),
      /** Changes only what its name says: for the pickers and tabs within a screen. */
      change: (part: Partial<Whereabouts>) =>
        setAt((before) => ({ ...leaving(before, before.destination, siteIds), ...part })),
    };
  }, [firstSiteUid, siteIds]);

  useHashNavigation(current, ways.openTarget);
  useNotificationOpen(ways.openTarget);
  useAppLinkOpen(ways.openTarget);
  useRevealFocus(at.focusRequest && { focus: at.focusRequest.target.focus, nonce: at.focusRequest.nonce });

  return { ...at, siteUid: at.siteUid ?? firstSiteUid, current, ...ways };
}
