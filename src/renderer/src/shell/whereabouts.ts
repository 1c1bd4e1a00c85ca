import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { type AnyTarget, type AppTarget, sameTarget, toAppTarget } from '../navigation/place.ts';
import { isSiteGroup, type SettingsGroupId } from '../screens/settings/groups.ts';

export type Destination = AppTarget['view'];

/** Where the owner is. A screen that is left comes back with the site, lens and group it had. */
export interface Whereabouts {
  destination: Destination;
  /** Null until one is chosen: the first site then counts. */
  siteUid: string | null;
  siteLens: InboxSiteLens;
  settingsGroup: SettingsGroupId;
  /** The place that was opened for one of its records. A new number shows the same record again. */
  focusRequest: { target: AppTarget; nonce: number } | null;
}

export const START: Whereabouts = {
  destination: 'inbox',
  siteUid: null,
  siteLens: 'timeline',
  settingsGroup: 'connections',
  focusRequest: null,
};

export function atDestination(at: Whereabouts, destination: Destination): Whereabouts {
  return { ...at, destination, focusRequest: null };
}

export function atTarget(at: Whereabouts, target: AnyTarget): Whereabouts {
  const place = toAppTarget(target);
  const focusRequest = place.focus ? { target: place, nonce: Date.now() } : null;
  const next = { ...at, destination: place.view, focusRequest };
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
