import { once } from 'node:events';
import { startWorker } from '#engine/install/start-worker.ts';
import type { DescribedView } from '#engine/mcp/query-schema.ts';
import { isRevoked } from '#engine/storage/control/agent-profiles.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import type { QueryPage } from '#shared/daemon-registry/outputs/query-page.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Caller } from '../caller.ts';
import { Slots } from '../jobs/slots.ts';
import { tokenRevoked } from '../server/refusals.ts';
import type { QueryAnswer, QueryRequest } from './query-worker.ts';

/** Years of searches can be added up in it, on a slow computer too. */
const LONGEST_QUERY_MS = 20_000;
/** Each takes 60 MB, and a core while it runs. */
const MOST_AT_ONCE = 3;
/** So that whatever one agent asks, the next one's turn comes soon. */
const MOST_OF_ONE_AGENT = 2;
const NARROW_DOWN = 'Narrow it down to fewer days or to one site.';

/**
 * Agents' SQL, each statement in a process of its own: SQL can run for ever, and nothing stops it in a thread. The
 * process has the stores open for reading only.
 */
export class QueryProcesses {
  readonly #stores: WorkspaceManager;
  readonly #longestMs: number;
  readonly #stopping: AbortSignal;
  readonly #slots = new Slots(MOST_AT_ONCE);
  readonly #agents = new Map<string, Slots>();

  constructor(stores: WorkspaceManager, stopping: AbortSignal, longestMs = LONGEST_QUERY_MS) {
    this.#stores = stores;
    this.#stopping = stopping;
    this.#longestMs = longestMs;
  }

  run(query: DaemonInput<'query.execute'>, caller: Caller = OWNER_CALLER): Promise<QueryPage> {
    const ask = () => this.#slots.take(() => this.#ask({ query })) as Promise<QueryPage>;
    if (caller.role === 'owner') return ask();
    const { profileId } = caller;
    const own = this.#agents.getOrInsertComputed(profileId, () => new Slots(MOST_OF_ONE_AGENT));
    return own.take(async () => {
      // It may have waited for its turn until its agent was shut out.
      if (isRevoked(this.#stores.control, profileId)) throw tokenRevoked();
      return ask();
    });
  }

  /** What the views' columns mean, with their types. */
  schema(): Promise<DescribedView[]> {
    return this.#slots.take(() => this.#ask({})) as Promise<DescribedView[]>;
  }

  async #ask(request: Omit<QueryRequest, 'files'>): Promise<unknown> {
    // It may have waited for its turn until the service stopped.
    if (this.#stopping.aborted) throw cutShort();
    const { layout, activeWorkspaceDbPath: workspace } = this.#stores;
    const signal = AbortSignal.any([this.#stopping, AbortSignal.timeout(this.#longestMs)]);
    const worker = startWorker(import.meta.url, 'query-worker');
    const stop = () => worker.kill('SIGKILL');
    signal.addEventListener('abort', stop);
    let answer: QueryAnswer | null = null;
    worker.on('message', (message: QueryAnswer) => {
      answer = message;
      stop();
    });
    const files = { workspace, gsc: layout.gscDb, dfs: layout.dfsDb };
    worker.send({ ...request, files } satisfies QueryRequest);
    // The service closes its stores after this: while another process has them open, their logs would be left behind.
    const [code, signalName] = await once(worker, 'exit');
    signal.removeEventListener('abort', stop);
    if (answer) return resultOf(answer);
    // Windows has no signals: whatever ends itself by one ends with 1.
    const isKilled = signalName !== null || (process.platform === 'win32' && code === 1);
    if (this.#stopping.aborted || !isKilled) throw cutShort();
    throw signal.aborted ? tookTooLong(this.#longestMs) : tookTooMuchMemory();
  }
}

function resultOf(answer: QueryAnswer): unknown {
  if ('error' in answer) throw AppError.fromBody(answer.error);
  return answer.result;
}

function cutShort(): AppError {
  return new AppError('internal', 'The query was cut short.');
}

function tookTooLong(longestMs: number): AppError {
  return new AppError(
    'timeout',
    `The query was stopped after ${longestMs / 1000} seconds.`,
    { reason: 'query_too_long' },
    NARROW_DOWN,
  );
}

function tookTooMuchMemory(): AppError {
  return new AppError(
    'invalid_input',
    'The query was stopped because it took too much memory.',
    { reason: 'query_too_large' },
    NARROW_DOWN,
  );
}
