import { listReleases, type ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { ReportedRelease } from '#shared/daemon-registry/client-report.ts';
import type { EnquiryPeriod } from '#shared/daemon-registry/enquiry-summary.ts';
import { liveReleases } from '../../releases/live-releases.ts';
import type { ReadBack } from '../../releases/read-back.ts';
import { signedReadBack } from '../../releases/signed-read-back.ts';
import { verdictCard } from '../../releases/verdict-card.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';

type Outcome = Pick<ReportedRelease, 'verdict' | 'readyDate' | 'evidence'>;

/** The changes that went live in a period, the earliest first, each with what became of it as far as that is known. */
export function reportedReleases(
  { gsc, workspace }: TaskStores,
  site: SiteRow,
  { start, end }: EnquiryPeriod,
  includeDraftVerdicts: boolean,
): ReportedRelease[] {
  const isLive = liveReleases(workspace);
  const outcomeOf = (release: ReleaseRow): Outcome => {
    if (!includeDraftVerdicts && release.verdict !== null) return decided(signedReadBack(release));
    const card = verdictCard(gsc, site, release);
    if (!card) return UNKNOWN;
    if (release.verdict !== null) return decided(card);
    const isSound = includeDraftVerdicts && card.isFinal && card.metricTests.length > 0;
    return isSound ? decided({ ...card, verdict: verdictOnVisits(card) }) : undecided(card);
  };
  return listReleases(workspace, site.site_uid)
    .filter((release) => release.release_date >= start! && release.release_date <= end! && isLive(release))
    .reverse()
    .map((release) => ({
      date: release.release_date,
      label: release.label,
      notes: release.notes,
      ...outcomeOf(release),
    }));
}

const UNKNOWN: Outcome = { verdict: null, readyDate: null, evidence: null };

function decided(readBack: ReadBack): Outcome {
  const { windowDays, preStart, preEnd, postStart, postEnd, preClicks, postClicks } = readBack;
  // Of older verdicts only the word was kept.
  const evidence =
    windowDays > 0 ? { windowDays, preStart, preEnd, postStart, postEnd, preClicks, postClicks } : null;
  return { verdict: readBack.verdict, readyDate: null, evidence };
}

/**
 * To a client, "worked" means more visits, while pages that only stand higher in the results have worked as well. The
 * owner may still sign that: this is for what nobody has looked at.
 */
function verdictOnVisits({ verdict, metricTests, ...compared }: ReadBack): ReadBack['verdict'] {
  const { preClicks, postClicks, preDailyClicksAvg, postDailyClicksAvg } = compared;
  // Where days are missing, only their averages can be compared.
  const isWhole = preClicks !== null && postClicks !== null;
  const [before, after] = isWhole ? [preClicks, postClicks] : [preDailyClicksAvg, postDailyClicksAvg];
  if (before === null || after === null) return verdict;
  const isBelied = (verdict === 'worked' && after <= before) || (verdict === 'regressed' && after >= before);
  if (!isBelied) return verdict;
  const isClear = metricTests.some(({ metric, outcome }) => metric === 'clicks' && outcome === 'decisive');
  if (!isClear) return 'inconclusive';
  return after > before ? 'worked' : 'regressed';
}

/** Nothing is claimed before the figures are in. If nobody can say when that will be, they are at least awaited. */
function undecided({ isFinal, readyDate, siteFinalDataDate }: ReadBack): Outcome {
  if (isFinal || siteFinalDataDate === null) return UNKNOWN;
  return { ...UNKNOWN, verdict: readyDate === null ? 'waiting_gsc_lag' : null, readyDate };
}
