import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { ReportedRelease } from '#shared/daemon-registry/client-report.ts';
import type { EnquiryPeriod } from '#shared/daemon-registry/enquiry-summary.ts';
import { inClientsWords } from '#shared/work-order-title.ts';
import { judgedSite, sharesItsWeeks } from '../../releases/judged-site.ts';
import { haveClicksMoved } from '../../releases/metric-tests.ts';
import type { ReadBack } from '../../releases/read-back.ts';
import { signedReadBack } from '../../releases/signed-read-back.ts';
import { verdictCard } from '../../releases/verdict-card.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import type { ClientReport } from './client-report.ts';
import { isChecked, newlyCheckedReleases } from './newly-checked-releases.ts';

type Verdict = ReadBack['verdict'];
type Outcome = Pick<ReportedRelease, 'verdict' | 'readyDate' | 'evidence'>;

/**
 * The changes that went live in a period, each with what became of it as far as that is known, and for a month the earlier
 * ones that have been checked since. The earliest come first.
 */
export function reportedReleases(
  stores: TaskStores,
  site: SiteRow,
  { kind, start, end }: EnquiryPeriod,
  includeDraftVerdicts: boolean,
): Pick<ClientReport, 'releases' | 'earlierReleases' | 'verdicts'> {
  const judged = judgedSite(stores, site);
  const outcomeOf = (release: ReleaseRow): Outcome => {
    const card = includeDraftVerdicts || release.verdict === null ? verdictCard(judged, release) : null;
    if (release.verdict !== null) {
      const isShared = card !== null && sharesItsWeeks(judged, release, card);
      return signed(release.verdict, card ?? signedReadBack(release), isShared);
    }
    if (!card) return UNKNOWN;
    if (!includeDraftVerdicts || !card.isFinal || card.metricTests.length === 0) return undecided(card);
    return isDoubtful(card, sharesItsWeeks(judged, release, card)) ? UNKNOWN : decided(card);
  };
  const tell = (release: ReleaseRow): ReportedRelease => ({
    date: release.release_date,
    label: inClientsWords(release.label),
    notes: release.notes,
    ...outcomeOf(release),
  });
  const inPeriod = judged.releases
    .filter(({ release_date: date }) => date >= start! && date <= end!)
    .reverse()
    .map((release) => [release.id, tell(release)] as const);
  const earlier =
    kind === 'month' ? [...newlyCheckedReleases(stores.workspace, judged, start!.slice(0, 7), tell)] : [];
  return {
    releases: inPeriod.map(([, release]) => release),
    earlierReleases: earlier.map(([, release]) => release),
    verdicts: Object.fromEntries(
      [...inPeriod, ...earlier].map(([id, release]) => [id, isChecked(release) ? release.verdict : null]),
    ),
  };
}

const UNKNOWN: Outcome = { verdict: null, readyDate: null, evidence: null };

function decided(readBack: ReadBack): Outcome {
  const { windowDays, preStart, preEnd, postStart, postEnd, preClicks, postClicks } = readBack;
  // Only the word was kept of older verdicts.
  const evidence =
    windowDays > 0 ? { windowDays, preStart, preEnd, postStart, postEnd, preClicks, postClicks } : null;
  return { verdict: readBack.verdict, readyDate: null, evidence };
}

/** What nobody should tell a client before the owner has looked: the visits moved, and it isn't clear by what. */
function isDoubtful({ verdict, metricTests }: ReadBack, isShared: boolean): boolean {
  return isCall(verdict) ? isShared : haveClicksMoved(metricTests);
}

/**
 * To a client, "worked" means more visits. Where they say something else than the owner signed, or than the whole weeks
 * have shown since, the report claims neither, and leaves out the figures that would belie that too. Nor does it claim
 * what only the whole weeks show, where another release may have earned it.
 */
function signed(verdict: Verdict, readBack: ReadBack, isShared: boolean): Outcome {
  const { preClicks, postClicks, preDailyClicksAvg, postDailyClicksAvg } = readBack;
  // Where days are missing, only their averages can be compared.
  const isWhole = preClicks !== null && postClicks !== null;
  const [before, after] = isWhole ? [preClicks, postClicks] : [preDailyClicksAvg, postDailyClicksAvg];
  const isKnown = before !== null && after !== null;
  const now = readBack.verdict;
  const isBelied =
    (isCall(now) && now !== verdict && (isCall(verdict) || isShared)) ||
    (now === 'worked' && isKnown && after <= before) ||
    (now === 'regressed' && isKnown && after >= before) ||
    (now === 'inconclusive' && haveClicksMoved(readBack.metricTests));
  return isBelied ? { verdict: 'inconclusive', readyDate: null, evidence: null } : decided(readBack);
}

function isCall(verdict: Verdict): boolean {
  return verdict === 'worked' || verdict === 'regressed';
}

/** Nothing is claimed before the figures are in. If nobody can say when that will be, they are at least awaited. */
function undecided({ isFinal, readyDate, siteFinalDataDate }: ReadBack): Outcome {
  if (isFinal || siteFinalDataDate === null) return UNKNOWN;
  return { ...UNKNOWN, verdict: readyDate === null ? 'waiting_gsc_lag' : null, readyDate };
}
