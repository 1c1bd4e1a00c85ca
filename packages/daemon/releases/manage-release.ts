import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import {
  getRelease,
  type ReleaseRow,
  setReleaseFreeze,
  setReleaseReadiness,
  signOffReleaseVerdict,
} from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { asItReads } from '#shared/unseen-characters.ts';
import type { Caller } from '../caller.ts';
import { ownerActNeeded } from '../server/refusals.ts';
import type { Stored } from '../service-context.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';
import { judgedSite } from './judged-site.ts';
import { liveReleases } from './live-releases.ts';
import { checkDay, logRelease, READ_BACK_AFTER_DAYS } from './log-release.ts';
import { METHOD } from './metric-tests.ts';
import { evidenceOf } from './signed-read-back.ts';
import { cardOf, readBackNow, verdictCard } from './verdict-card.ts';

type Request = DaemonInput<'releases.manage'>;
type Answer = DaemonOutput<'releases.manage'>;

/** What only the owner may do, as it follows "Ask the owner to". */
const OWNER_ACTS: Partial<Record<Request['action'], string>> = {
  set_freeze: 'freeze the pages of the release',
  lift_freeze: 'lift the freeze on the release',
  sign_off_verdict: 'sign off the release',
};

export function manageRelease({ stores }: Stored, request: Request, caller: Caller): Answer {
  const act = OWNER_ACTS[request.action];
  if (caller.role !== 'owner' && act) throw ownerActNeeded('releases.manage', act);
  return joinWrites(stores.workspace.db, () => manage(stores, request, caller));
}

function manage(stores: WorkspaceManager, request: Request, caller: Caller): Answer {
  const { workspace } = stores;
  if (request.action === 'log') {
    const site = requireSite(workspace, request);
    // Its pages stay frozen until some days after its date, and how long they do is the owner's to say.
    const daysAhead = caller.role === 'owner' ? 1 : 0;
    return withVerdict(stores, site, logRelease(workspace, site, request, daysAhead));
  }
  const { site, release } = requireRelease(stores, request);
  switch (request.action) {
    case 'set_freeze':
      return withVerdict(stores, site, freeze(stores, site, release, request.postCrawlReadDate));
    case 'lift_freeze':
      return withVerdict(stores, site, setReleaseFreeze(workspace, release.id, false)!);
    case 'sign_off_verdict':
      return withVerdict(stores, site, signOff(stores, site, release, request));
    case 'evaluate_verdict':
      return request.windowDays === undefined
        ? withVerdict(stores, site, release)
        : withOtherWindow(stores, site, release, request.windowDays);
  }
}

function requireRelease({ workspace }: WorkspaceManager, { releaseId, siteUid, slug }: Request) {
  if (releaseId === undefined) {
    throw new AppError('invalid_input', 'Name the release by its id.', { field: 'releaseId' });
  }
  const release = getRelease(workspace, releaseId);
  const named = siteUid || slug ? requireSite(workspace, { siteUid, slug }).site_uid : release?.site_uid;
  if (!release || release.site_uid !== named) {
    throw new AppError('not_found', 'There is no such release.', { releaseId });
  }
  return { release, site: requireSite(workspace, { siteUid: release.site_uid }) };
}

/** A release with its card. While it has no verdict, the look at it also saves from when on there can be one. */
export function withVerdict(stores: WorkspaceManager, site: SiteRow, release: ReleaseRow): Answer {
  const { workspace } = stores;
  const card = liveReleases(workspace)(release) ? verdictCard(judgedSite(stores, site), release) : null;
  if (!card) return { release };
  if (release.verdict === null) setReleaseReadiness(workspace, release.id, card);
  return { release: getRelease(workspace, release.id)!, verdictCard: card };
}

function withOtherWindow(
  stores: WorkspaceManager,
  site: SiteRow,
  release: ReleaseRow,
  windowDays: number,
): Answer {
  const now = readBackNow(judgedSite(stores, site), release, checkedWindow(windowDays));
  return { release, ...(now && { verdictCard: cardOf(site, release, now) }) };
}

/** A freeze that is already over would hold nothing, so it gets a new last day. One without an end keeps none. */
function freeze(
  { workspace }: WorkspaceManager,
  site: SiteRow,
  { id, post_crawl_read_date: end }: ReleaseRow,
  newEnd: string | null | undefined,
): ReleaseRow {
  if (newEnd) checkDay(newEnd, 'postCrawlReadDate');
  const today = dayOfSite(site, new Date());
  const isOver = end !== null && end < today;
  return setReleaseFreeze(
    workspace,
    id,
    true,
    newEnd ?? (isOver ? addDays(today, READ_BACK_AFTER_DAYS) : null),
  )!;
}

function signOff(
  stores: WorkspaceManager,
  site: SiteRow,
  release: ReleaseRow,
  { verdict, notes, windowDays }: Request,
): ReleaseRow {
  if (verdict === undefined) {
    throw new AppError('invalid_input', 'A sign-off needs a verdict.', { field: 'verdict' });
  }
  const { workspace } = stores;
  const now = readBackNow(judgedSite(stores, site), release, windowDays && checkedWindow(windowDays));
  signOffReleaseVerdict(workspace, release.id, verdict, now ? evidenceOf(now) : {}, {
    liftFreeze: true,
    notes: asItReads(notes ?? '').trim() || undefined,
  });
  setReleaseReadiness(workspace, release.id, now ?? { isFinal: true, readyDate: null });
  return getRelease(workspace, release.id)!;
}

function checkedWindow(days: number): number {
  const { min_window_days: least, max_window_days: most } = METHOD;
  if (days >= least && days <= most) return days;
  throw new AppError(
    'invalid_input',
    `${least} to ${most} days before and after a release can be compared.`,
    {
      field: 'windowDays',
    },
  );
}
