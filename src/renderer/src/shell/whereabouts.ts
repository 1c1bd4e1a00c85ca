import type { InboxSettingsTab, InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { type AnyTarget, type AppTarget, sameTarget, toAppTarget } from '../navigation/place.ts';
import {
  groupForTab,
  isSettingsGroupId,
  isSiteGroup,
  type SettingsGroupId,
} from '../screens/settings/groups.ts';

export type Destination = AppTarget['view'];

/** The place that was opened for one of its records. A new number shows the same record again. */
export interface FocusRequest {
  target: AppTarget;
  nonce: number;
  /** The page of an opportunity that the Inbox led to */
  opportunityUrl?: string;
}

/** Where the owner is. A screen that is left comes back with the site, lens and group it had. */
export interface Whereabouts {
  destination: Destination;
  /** Null until one is chosen: the first site then counts. */
  siteUid: string | null;
  siteLens: InboxSiteLens;
  settingsGroup: SettingsGroupId;
  focusRequest: FocusRequest | null;
  /** The setup guide stands in front of the screens. Null until a place is chosen: it may then open by itself. */
  setupOpen: boolean | null;
  /** The portfolio opens its form when it shows next. */
  openAddSiteOnPortfolio: boolean;
}

export const START: Whereabouts = {
  destination: 'inbox',
  siteUid: null,
  siteLens: 'timeline',
  settingsGroup: 'connections',
  focusRequest: null,
  setupOpen: null,
  openAddSiteOnPortfolio: false,
};

/** The place that a window's address asks for is not chosen in the window. */
export function startAt(asked: AppTarget | null): Whereabouts {
  return asked ? { ...atTarget(START, asked, null), setupOpen: null } : START;
}

/**
 * Where the owner sets out from on the way to a screen, be it from the setup guide. A removed site stays for as long as
 * its screen is open, and then makes way for the first one.
 */
export function leaving(
  at: Whereabouts,
  to: Destination,
  siteIds: ReadonlySet<string> | undefined,
): Whereabouts {
  const staysOpen = at.destination === to && !at.setupOpen;
  const isRemoved = at.siteUid !== null && siteIds?.has(at.siteUid) === false;
  return isRemoved && !staysOpen ? { ...at, siteUid: null } : at;
}

export function atDestination(at: Whereabouts, destination: Destination): Whereabouts {
  return { ...at, destination, focusRequest: null, setupOpen: false, openAddSiteOnPortfolio: false };
}

export function atSite(at: Whereabouts, siteUid: string, siteLens: InboxSiteLens): Whereabouts {
  return { ...atDestination(at, 'site'), siteUid, siteLens };
}

/** Older links name a tab. */
export function atSettings(at: Whereabouts, where: SettingsGroupId | InboxSettingsTab): Whereabouts {
  return {
    ...atDestination(at, 'settings'),
    settingsGroup: isSettingsGroupId(where) ? where : groupForTab(where),
  };
}

/** The setup guide stays in front of a place that lies behind it already. */
export function atTarget(
  at: Whereabouts,
  target: AnyTarget,
  firstSiteUid: string | null,
  opportunityUrl?: string,
): Whereabouts {
  const place = toAppTarget(target);
  const isHere = sameTarget(currentTarget(at, firstSiteUid), place);
  const next = {
    ...atDestination(at, place.view),
    setupOpen: isHere && at.setupOpen,
    focusRequest: place.focus ? { target: place, nonce: Date.now(), opportunityUrl } : null,
  };
  if (place.view === 'site') return { ...next, siteUid: place.siteUid, siteLens: place.lens };
  if (place.view !== 'settings') return next;
  return { ...next, siteUid: place.siteUid ?? at.siteUid, settingsGroup: place.group };
}

/** The place on screen. The site screen is none while there is no site. */
export function currentTarget(at: Whereabouts, firstSiteUid: string | null): AppTarget | null {
  const place = placeWithoutFocus(at, at.siteUid ?? firstSiteUid);
  const asked = at.focusRequest?.target;
  return place && asked && sameTarget(place, asked) ? { ...place, focus: asked.focus } : place;
}

function placeWithoutFocus(at: Whereabouts, siteUid: string | null): AppTarget | null {
  const { destination: view, siteLens: lens, settingsGroup: group } = at;
  if (view === 'site') return siteUid === null ? null : { view, siteUid, lens, focus: null };
  if (view === 'settings') return { view, group, siteUid: isSiteGroup(group) ? siteUid : null, focus: null };
  return { view, focus: null };
}
