/*
 * Turns the state of the saved sign-ins and the speed key into Inbox conditions. The status comes
 * in already resolved, and each check on it adds at most one condition to a shared list, so the
 * list stays empty when nothing is amiss. Two checks need more than the status: the sites tell how
 * many wait for Google, and the workspace database tells whether a snapshot has been taken. None
 * of the conditions names a site, as a sign-in serves the whole workspace.
 */
import { get } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { AuthStatus } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plural } from '#shared/plain-number.ts';
import { SNAPSHOT_RUN } from '../../collect/snapshot-site.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { ongoing } from '../../conditions/occurrence.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { readSetting } from '../../settings/workspace-settings.ts';

/** The sign-ins and keys without which something isn't collected. */
export function signInConditions(
  { stores }: Stored,
  { googleAccess, googleNextStep, keyringError, pagespeedKey }: AuthStatus,
  sites: ReadonlyMap<string, SiteRow>,
): Condition[] {
  const found: Condition[] = [];
  if (keyringError !== null) {
    found.push(
      condition(null, {
        id: 'keyring',
        kind: 'keyring_unavailable',
        severity: 'high',
        title: 'Saved sign-ins cannot be read',
        detail: keyringError,
        focus: inboxFocus.keyring,
      }),
    );
  }
  if (googleAccess === 'expired') {
    found.push(
      condition(null, {
        id: 'google-expired',
        kind: 'google_auth_expired',
        severity: 'high',
        title: 'Google has ended the saved sign-in',
        detail: googleNextStep ?? '',
        occurrence: readSetting(stores.control, 'google.ended_sign_in'),
        focus: inboxFocus.googleSignIn,
      }),
    );
  }
  // A site with both properties counts once, and one with neither doesn't count. Of three sites,
  // one with both, one with only a Search Console property and one with none, two wait. At zero
  // nothing is raised, since no site needs Google.
  const waiting = [...sites.values()].filter((site) => site.gsc_property || site.ga4_property_id).length;
  if (googleAccess === 'not_connected' && waiting > 0) {
    found.push(
      condition(null, {
        id: 'google-not-connected',
        kind: 'missing_auth',
        severity: 'high',
        title: `${plural(waiting, 'site waits', 'sites wait')} for a Google sign-in`,
        detail: 'Their figures from Search Console and Google Analytics are not collected until then.',
        occurrence: ongoing(waiting),
        focus: inboxFocus.googleSignIn,
      }),
    );
  }
  // Until a snapshot has brought something, the missing key has left no gap to tell of.
  if (pagespeedKey === 'not_set' && hasSnapshot(stores)) {
    found.push(
      condition(null, {
        id: 'pagespeed-key',
        kind: 'pagespeed_key_missing',
        severity: 'info',
        title: 'The speed of your sites is not measured',
        detail: 'Google measures it for free once you save an API key of your own.',
        focus: inboxFocus.pagespeedKey,
      }),
    );
  }
  return found;
}

/** Whether a site's speed was left out at least once. */
function hasSnapshot({ workspace }: ServiceContext['stores']): boolean {
  // Failed runs don't count, and one row settles it, hence the limit.
  const snapshot = get(
    workspace.db,
    `SELECT 1 FROM collection_runs WHERE run_kind = :kind AND status IN ('ok', 'partial') LIMIT 1`,
    { kind: SNAPSHOT_RUN },
  );
  return snapshot !== null;
}
