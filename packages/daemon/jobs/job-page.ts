import type { ControlStore } from '#engine/storage/control/control-store.ts';
import type { JobKind, JobRow, JobState } from '#engine/storage/control/jobs.ts';
import { all } from '#engine/storage/query.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';

export interface JobFilter
  extends Optional<{
    siteUid: string;
    kind: JobKind;
    state: JobState | JobState[];
    limit: number;
    cursor: string;
  }> {}

export interface JobPage {
  rows: JobRow[];
  nextCursor: string | null;
}

export const MOST_JOBS = 200;
/** Characters of results in one page: in UTF-8 they stay well below the 8 MiB of an answer. */
const MOST_TEXT = 2_000_000;

/** Newest first. A page goes on from the job before it, so jobs that arrive meanwhile don't shift it. */
export function jobPage({ db }: ControlStore, filter: JobFilter): JobPage {
  const limit = Math.min(filter.limit ?? 50, MOST_JOBS);
  const [createdAt, id] = filter.cursor === undefined ? [null, null] : readCursor(filter.cursor);
  const rows = all<JobRow>(
    db,
    `SELECT * FROM jobs
     WHERE (:siteUid IS NULL OR site_uid = :siteUid) AND (:kind IS NULL OR kind = :kind)
       AND (:states IS NULL OR state IN (SELECT value FROM json_each(:states)))
       AND (:createdAt IS NULL OR (created_at, id) < (:createdAt, :id))
     ORDER BY created_at DESC, id DESC LIMIT :limit + 1`,
    {
      siteUid: filter.siteUid ?? null,
      kind: filter.kind ?? null,
      states: filter.state === undefined ? null : JSON.stringify([filter.state].flat()),
      createdAt,
      id,
      limit,
    },
  );
  const page = rows.slice(0, Math.min(limit, countWithin(rows, MOST_TEXT)));
  const last = page.at(-1);
  return {
    rows: page,
    nextCursor: last && page.length < rows.length ? `${last.created_at} ${last.id}` : null,
  };
}

/** How many of the first rows fit, and at least one. */
function countWithin(rows: JobRow[], most: number): number {
  let text = 0;
  const tooMany = rows.findIndex(({ result_json }, index) => {
    text += result_json?.length ?? 0;
    return index > 0 && text > most;
  });
  return tooMany === -1 ? rows.length : tooMany;
}

function readCursor(cursor: string): [createdAt: string, id: string] {
  const [createdAt, id, ...others] = cursor.split(' ');
  if (createdAt && id && others.length === 0) return [createdAt, id];
  throw new AppError('invalid_input', "The list of jobs can't go on from this cursor.", { field: 'cursor' });
}
