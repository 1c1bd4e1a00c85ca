import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import { releaseVerdictCardSchema } from '#shared/releases/release-verdict-card.ts';
import type { ReadBack } from './read-back.ts';

/** What is stored with a sign-off, and again under the names by which the schema knows how far the read-back was. */
export function evidenceOf(evidence: ReadBack) {
  const { isFinal, readyDate, asOfDate } = evidence;
  return { ...evidence, readback: { is_final: isFinal, ready_date: readyDate, as_of_date: asOfDate } };
}

/** The evidence of a signed verdict. An older one was stored with fewer figures, and without its method and tests. */
export function signedReadBack(release: ReleaseRow): ReadBack {
  const stored = safeJsonObject(release.verdict_metrics_json);
  const known = Object.entries(releaseVerdictCardSchema.shape).flatMap(([name, schema]) => {
    const value = schema.safeParse(stored[name]);
    return value.success ? [[name, value.data]] : [];
  });
  return {
    ...UNKNOWN,
    ...Object.fromEntries(known),
    verdict: release.verdict!,
    isFinal: release.verdict_is_final !== 0,
    readyDate: release.verdict_ready_date,
  };
}

const UNKNOWN: Omit<ReadBack, 'verdict' | 'isFinal' | 'readyDate'> = {
  windowDays: 0,
  gscLagDays: 0,
  preStart: null,
  preEnd: null,
  postStart: null,
  postEnd: null,
  preClicks: null,
  postClicks: null,
  clicksDeltaPct: null,
  preImpressions: null,
  postImpressions: null,
  impressionsDeltaPct: null,
  preAvgPosition: null,
  postAvgPosition: null,
  positionDelta: null,
  preCtrPct: null,
  postCtrPct: null,
  ctrDeltaPp: null,
  preDailyClicksAvg: null,
  postDailyClicksAvg: null,
  preKnownDays: null,
  postKnownDays: null,
  summary: 'The figures behind this verdict were not kept.',
  daysUntilReady: null,
  asOfDate: null,
  siteFinalDataDate: null,
  blockers: [],
  metricTests: [],
  method: null,
};
