import { all } from '#engine/storage/query.ts';
import type { VisibilityObservationRow } from '#engine/storage/workspace/visibility-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain, normalizeKeyword } from '#shared/canonical-text.ts';
import type { RivalAnswer } from '#shared/competitors/rival-monitor.ts';
import type { AnswerBatch } from '../../visibility/answer-batches.ts';

/** What AI assistants answered to one prompt, in its two latest batches. */
interface AskedPrompt {
  engine: RivalAnswer['engine'];
  source: RivalAnswer['source'];
  current: Batch;
  previous: Batch | null;
  comparable: boolean;
}

interface Batch {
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

type Row = Pick<
  VisibilityObservationRow,
  'engine' | 'source' | 'prompt' | 'location_code' | 'batch_id' | 'sample_index' | 'observed_at'
> & { cited: 0 | 1 | null; citations_json: string; is_cached: 0 | 1 };

const MOST_ANSWERS = 2_000;

/** By the batches' ids, what is known of each that was bought. */
export type KnownBatches = ReadonlyMap<string, AnswerBatch>;

/** Which sources AI assistants cited when they were asked about a site's business. */
export function savedCitations(
  { db }: WorkspaceStore,
  siteUid: string,
  batches: KnownBatches,
): SavedCitations {
  const rows = all<Row>(
    db,
    `SELECT engine, source, prompt, location_code, batch_id, sample_index, observed_at, cited, citations_json,
       task_id IS NOT NULL
         AND row_number() OVER (PARTITION BY task_id, engine, prompt ORDER BY observed_at, id) > 1 AS is_cached
     FROM visibility_observations WHERE site_uid = :siteUid
     ORDER BY observed_at DESC, id DESC LIMIT :limit`,
    { siteUid, limit: MOST_ANSWERS + 1 },
  );
  const read = rows.slice(0, MOST_ANSWERS);
  const ofPrompts = Map.groupBy(read, (row) =>
    JSON.stringify([row.engine, row.source, normalizeKeyword(row.prompt), row.location_code]),
  );
  return {
    prompts: [...ofPrompts.values()].flatMap((asked) => promptOf(asked, batches) ?? []),
    answers: read.length,
    excluded: read.filter((row) => !isAssessed(row)).length,
    isLimited: rows.length > read.length,
  };
}

/** Null when its latest batch tells nothing of citations. */
function promptOf(asked: Row[], batches: KnownBatches): AskedPrompt | null {
  const [latest, before] = [...Map.groupBy(asked, ({ batch_id }) => batch_id).values()];
  const current = batchOf(latest!);
  if (!current) return null;
  const { engine, source, location_code: place } = latest![0]!;
  return {
    ...{ engine, source, current },
    previous: before ? batchOf(before) : null,
    // Answers differ from place to place, and a batch with gaps is another sample than a whole one.
    comparable:
      before !== undefined &&
      place !== null &&
      isWhole(latest!, batches) &&
      isWhole(before, batches) &&
      latest!.length === before.length &&
      waysOf(latest!, batches) === waysOf(before, batches),
  };
}

function batchOf(rows: Row[]): Batch | null {
  const assessed = rows.filter(isAssessed);
  if (assessed.length === 0) return null;
  return { observedAt: rows[0]!.observed_at, answers: assessed.map(domainsCited) };
}

function isAssessed({ cited, is_cached }: Row): boolean {
  return cited !== null && !is_cached;
}

/** Whether every answer that was asked for has come, anew, and was assessed. One copied by hand stands alone. */
function isWhole(rows: Row[], batches: KnownBatches): boolean {
  const { batch_id, source } = rows[0]!;
  const batch = batches.get(batch_id);
  const expected = source === 'manual' ? 1 : batch?.expected;
  const samples = new Set(rows.map(({ sample_index }) => sample_index));
  return (
    rows.length === expected &&
    samples.size === expected &&
    !batch?.cacheHits &&
    rows.every((row) => isAssessed(row) && row.sample_index <= expected)
  );
}

/** How the assistants were asked, beside the place. */
function waysOf([row]: Row[], batches: KnownBatches): string {
  const batch = batches.get(row!.batch_id);
  return JSON.stringify([batch?.languageCode, batch?.forceWebSearch]);
}

function domainsCited({ citations_json }: Row): ReadonlySet<string> {
  const citations: unknown = JSON.parse(citations_json);
  const texts = Array.isArray(citations) ? citations.filter((item) => typeof item === 'string') : [];
  return new Set(texts.map(normalizeDomain));
}
