/*
 * Translates between the window's address and a place, and tells whether two places are the same.
 * Writing and comparing first turn a settings tab into its group, so callers may pass either form.
 * Reading tries the present settings groups first and leaves every other address to the shared
 * reader, whose answer is converted too.
 */
import { hashToTarget, splitHash } from '#shared/app-links/hash-to-target.ts';
import { hashRoute, targetToHash } from '#shared/app-links/target-to-hash.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import {
  groupForTab,
  isSettingsGroupId,
  isSiteGroup,
  type SettingsGroupId,
} from '../screens/settings/groups.ts';

interface SettingsPlace {
  view: 'settings';
  group: SettingsGroupId;
  siteUid: string | null;
  focus: string | null;
}

/** A place as the window has it: settings by their group. Links from outside name a tab of an older layout. */
export type AppTarget = Exclude<InboxTarget, { view: 'settings' }> | SettingsPlace;
export type AnyTarget = InboxTarget | AppTarget;

export function toAppTarget(target: AnyTarget): AppTarget {
  // A settings target that already has a group comes back as the same object, so converting twice
  // does no harm.
  if (target.view !== 'settings' || 'group' in target) return target;
  const { view, tab, siteUid, focus } = target;
  // The focus helps to choose the group, since one old tab may be spread over several: daemon_mcp
  // leads to jobs or to agents.
  return { view, group: groupForTab(tab, focus), siteUid, focus };
}

export function appTargetToHash(target: AnyTarget): string {
  const place = toAppTarget(target);
  if (place.view !== 'settings') return targetToHash(place);
  return hashRoute(`/settings/${place.group}`, { site: place.siteUid, focus: place.focus });
}

/** Null for an address that names no place. */
export function hashToAppTarget(hash: string): AppTarget | null {
  const { path, parameters } = splitHash(hash);
  const [view, group, ...rest] = path.split('/').filter(Boolean);
  if (view === 'settings' && isSettingsGroupId(group) && rest.length === 0) {
    // `||` rather than `??`, because an empty parameter has to become null as well.
    return { view, group, siteUid: parameters.get('site') || null, focus: parameters.get('focus') || null };
  }
  const target = hashToTarget(hash);
  return target && toAppTarget(target);
}

/** Whether both are the same place, whichever record of it they lead to. */
export function sameTarget(a: AnyTarget | null | undefined, b: AnyTarget | null | undefined): boolean {
  // Two nulls are the same place, but null and undefined are not, as the comparison is strict.
  if (!a || !b) return a === b;
  const [one, other] = [toAppTarget(a), toAppTarget(b)];
  if (one.view === 'settings' && other.view === 'settings') {
    // A missing site matches any, so sameness does not carry over: a equals null and null equals
    // b, yet a differs from b.
    const isSameSite = !one.siteUid || !other.siteUid || one.siteUid === other.siteUid;
    return one.group === other.group && (isSameSite || !isSiteGroup(one.group));
  }
  // Without the focus, two addresses are equal when only the record differs.
  return appTargetToHash({ ...one, focus: null }) === appTargetToHash({ ...other, focus: null });
}
