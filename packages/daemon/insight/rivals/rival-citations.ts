import { all } from '#engine/storage/query.ts';
import {
  IS_CACHED,
  type VisibilityObservationRow,
} from '#engine/storage/workspace/visibility-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { RivalAnswer } from '#shared/competitors/rival-monitor.ts';
import type { VisibilitySample } from '#shared/daemon-registry/outputs/visibility.ts';
import { type AnswerBatch, batch, hostname, withoutGuess } from '#shared/visibility/citation-history.ts';
import type { BoughtBatch } from '../../visibility/bought-batches.ts';
import { sampleOf } from '../../visibility/sample-of.ts';

/** What AI assistants answered to one prompt, in its two latest batches. */
interface AskedPrompt {
  engine: RivalAnswer['engine'];
  source: RivalAnswer['source'];
  current: Citations;
  previous: Citations | null;
  comparable: boolean;
}

interface Citations {
  observedAt: string;
  /** Each assessed answer as the domains that it cites. */
  answers: ReadonlySet<string>[];
}

export interface SavedCitations {
  prompts: AskedPrompt[];
  answers: number;
  /** Nobody could tell what they cite, or they had been bought before. */
  excluded: number;
  isLimited: boolean;
}

const MOST_ANSWERS = 2_000;

/** What is known of each batch that was bought, by its id. */
export type KnownBatches = ReadonlyMap<string, BoughtBatch>;

/** Which sources AI assistants cited when they were asked about a site's business. */
export function savedCitations(
  { db }: WorkspaceStore,
  siteUid: string,
  batches: KnownBatches,
): SavedCitations {
  const rows = all<VisibilityObservationRow & { is_cached: 0 | 1 }>(
    db,
    `SELECT *, ${IS_CACHED} FROM visibility_observations WHERE site_uid = :siteUid
     ORDER BY observed_at DESC, id DESC LIMIT :limit`,
    { siteUid, limit: MOST_ANSWERS + 1 },
  );
  const samples = rows.slice(0, MOST_ANSWERS).map(({ is_cached, ...row }) => {
    const sample = withoutGuess(sampleOf(row, batches.get(row.batch_id)));
    return is_cached ? { ...sample, cited: null } : sample;
  });
  const loaded = Map.groupBy(samples, ({ batch_id }) => batch_id);
  const ofPrompts = Map.groupBy(samples, ({ engine, source, prompt, location_code }) =>
    JSON.stringify([engine, source, normalizeKeyword(prompt), location_code]),
  );
  return {
    prompts: [...ofPrompts.values()].flatMap((asked) => {
      const answered = [...Map.groupBy(asked, ({ batch_id }) => batch_id)];
      const [current, previous] = answered.map(([id, answers]) => batch(answers, loaded.get(id)!.length));
      return promptOf(current!, previous) ?? [];
    }),
    answers: samples.length,
    excluded: samples.filter(({ cited }) => cited === null).length,
    isLimited: rows.length > samples.length,
  };
}

/** Null when its latest batch tells nothing of citations. */
function promptOf(latest: AnswerBatch, before: AnswerBatch | undefined): AskedPrompt | null {
  const current = citationsIn(latest);
  if (!current) return null;
  const { engine, source } = latest.samples[0]!;
  return {
    engine,
    source,
    current,
    previous: before ? citationsIn(before) : null,
    comparable:
      before !== undefined &&
      [latest, before].every(({ state, citations }) => state === 'ready' && citations.unknown === 0) &&
      latest.received === before.received &&
      waysOf(latest) === waysOf(before),
  };
}

function citationsIn({ observedAt, samples }: AnswerBatch): Citations | null {
  const assessed = samples.filter(({ cited }) => cited !== null);
  return assessed.length > 0 ? { observedAt, answers: assessed.map(domainsCited) } : null;
}

function domainsCited({ citations }: VisibilitySample): ReadonlySet<string> {
  return new Set(citations.flatMap((address) => hostname(address) ?? []));
}

/** How the assistants were asked, beside the place. */
function waysOf({ samples }: AnswerBatch): string {
  const { languageCode, forceWebSearch } = samples[0]!.batch_evidence ?? {};
  return JSON.stringify([languageCode, forceWebSearch]);
}
