import { Worker } from 'node:worker_threads';
import { QueryDatabase, type QueryDatabaseFiles } from '#engine/mcp/query-database.ts';
import { describeQueryViews } from '#engine/mcp/query-schema.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { ErrorBody } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { readPage } from './read-page.ts';

/** What a query's process is told and what it answers. */

export interface QueryRequest {
  files: QueryDatabaseFiles;
  /** Left out to ask for the schema. */
  query?: DaemonInput<'query.execute'>;
}

export type QueryAnswer = { result: unknown } | { error: ErrorBody };

/** Enough to sort some million rows. */
const MOST_MEMORY = 512 * 1024 * 1024;

// The same file runs from the sources and from a bundle.
const extension = import.meta.url.endsWith('.ts') ? 'ts' : 'js';
new Worker(new URL(`./memory-worker.${extension}`, import.meta.url), { workerData: MOST_MEMORY });

process.on('message', ({ files, query }: QueryRequest) => process.send!(answer(files, query)));

function answer(files: QueryDatabaseFiles, query: QueryRequest['query']): QueryAnswer {
  try {
    const database = new QueryDatabase(files);
    return { result: query ? readPage(database, query) : describeQueryViews(database) };
  } catch (error) {
    return { error: toPlainAppError(error).toEnvelope().error };
  }
}
