import { all } from '#engine/storage/query.ts';
import type { VisibilityObservationRow } from '#engine/storage/workspace/visibility-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import type { RivalAnswer } from '#shared/competitors/rival-monitor.ts';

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

/** Which sources AI assistants cited when they were asked about a site's business. */
export function savedCitations({ db }: WorkspaceStore, siteUid: string): SavedCitations {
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
    JSON.stringify([row.engine, row.source, row.prompt, row.location_code]),
  );
  return {
    prompts: [...ofPrompts.values()].flatMap((asked) => promptOf(asked) ?? []),
    answers: read.length,
    excluded: read.filter((row) => !isAssessed(row)).length,
    isLimited: rows.length > read.length,
  };
}

/** Null when its latest batch tells nothing of citations. */
function promptOf(asked: Row[]): AskedPrompt | null {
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
      isWhole(latest!) &&
      isWhole(before) &&
      latest!.length === before.length,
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

function isWhole(batch: Row[]): boolean {
  const samples = new Set(batch.map(({ sample_index }) => sample_index));
  return (
    batch.every((row) => isAssessed(row) && row.sample_index <= batch.length) && samples.size === batch.length
  );
}

function domainsCited({ citations_json }: Row): ReadonlySet<string> {
  const citations: unknown = JSON.parse(citations_json);
  const texts = Array.isArray(citations) ? citations.filter((item) => typeof item === 'string') : [];
  return new Set(texts.map(normalizeDomain));
}
