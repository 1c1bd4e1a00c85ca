import { statSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { deleteLeftCopies } from '#engine/backup/copy-stores.ts';
import { ensureDaemonAuthKey } from '#engine/socket/daemon-key.ts';
import { beginToNoteTime, steadyTime } from '#engine/storage/control/noted-time.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import { DEFAULT_MCP_PORT } from '#shared/brand.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import packageJson from '../../package.json' with { type: 'json' };
import type { Notifier } from './alerts/desktop/notifier.ts';
import { systemNotifier } from './alerts/desktop/system-notifier.ts';
import { GoogleAccess } from './auth/google-access.ts';
import { GoogleSignIn } from './auth/google-sign-in.ts';
import { type Clock, systemClock } from './clock.ts';
import { dueTasks } from './due-tasks.ts';
import { endIfLost } from './end-if-lost.ts';
import { EventHub } from './events/event-hub.ts';
import { jobKinds } from './job-kinds.ts';
import type { DueTask } from './jobs/due-task.ts';
import type { JobTable } from './jobs/job.ts';
import { JobRunner } from './jobs/job-runner.ts';
import { Scheduler } from './jobs/scheduler.ts';
import type { ServiceLog } from './log/service-log.ts';
import { McpEndpoint } from './mcp/mcp-endpoint.ts';
import { handlers } from './methods/handlers.ts';
import { cleanEarlierImports } from './proof/clean-earlier-imports.ts';
import { QueryProcesses } from './query/query-processes.ts';
import { Mirrors } from './repositories/mirrors.ts';
import { noteCode } from './repositories/note-code.ts';
import type { SecretStore } from './secrets/secret-store.ts';
import { SystemKeyring } from './secrets/system-keyring.ts';
import { type AnswerCheck, Dispatcher } from './server/dispatcher.ts';
import { prepareSocketFolder } from './server/socket-place.ts';
import { SocketServer } from './server/socket-server.ts';
import type { LaunchedBy, ServiceContext } from './service-context.ts';
import { HttpClient, type HttpClientOptions } from './sources/http/http-client.ts';
import { checkWarehouse, damagedWarehouse } from './store-work/check-warehouse.ts';
import { StoreWork } from './store-work/store-work.ts';

/** The size of a database file's pages. */
const PAGE_BYTES = 4096;

export interface ServiceOptions {
  log: ServiceLog;
  /** The system's keyring when left out. */
  secrets?: SecretStore;
  /** The desktop's own notifications when left out. */
  notifier?: Notifier;
  dataDir?: string | undefined;
  socketPath?: string | undefined;
  mcpPort?: number | undefined;
  launchedBy?: LaunchedBy | undefined;
  build?: string | null;
  clock?: Clock;
  /** Given in tests, whose outside services run on this computer. */
  http?: HttpClientOptions;
  /** Given in tests, in place of the user's own "~/.ssh". */
  sshDir?: string;
  /** How long to wait for another service to let go of the data directory. */
  lockTimeoutMs?: number | undefined;
  /** Given in development and tests, where an answer of the wrong shape fails. */
  checkAnswer?: AnswerCheck;
  /** Given in tests of background work. */
  jobKinds?: JobTable;
  dueTasks?: DueTask[];
}

export interface RunningService {
  readonly context: ServiceContext;
  readonly dispatcher: Dispatcher;
  readonly socketPath: string;
  /** Settles once the service has ended, whoever ended it: with the fault that made it end, or null. */
  readonly ended: Promise<AppError | null>;
  stop(): Promise<unknown>;
}

/** Whoever starts another service after a folder was moved waits longer than this for the end of this one. */
const LOOK_AFTER_FOLDERS_MS = 5_000;

/** Opens the workspace and answers on its socket, until stopped. */
export async function startService(options: ServiceOptions): Promise<RunningService> {
  const { log, clock = systemClock } = options;
  const layout = layoutFor(options.dataDir);
  prepareSocketFolder(options.socketPath ?? layout.socketPath);
  const stores = await WorkspaceManager.open({
    dataDir: layout.root,
    // Its check takes seconds for each gigabyte, and whoever started the service is waiting.
    quickCheckWarehouse: !closedWhole(layout.gscDb),
    lockTimeoutMs: options.lockTimeoutMs,
  });
  await using started = new AsyncDisposableStack();
  const damage: string[] = [];
  started.defer(() => stores.close(damage));
  deleteLeftCopies(layout);
  beginToNoteTime(stores.control);
  // By a wrong clock, what was paid for would have expired, and be bought again.
  stores.dfs.useClock(() => steadyTime(stores.control));

  // Windows' name for the socket comes from the key, which a new workspace doesn't have yet.
  const key = await ensureDaemonAuthKey(layout.daemonAuthKeyPath);
  const socketPath = options.socketPath ?? layout.socketPath;
  const events = new EventHub();
  for (const { db } of [stores.control, stores.dfs, stores.gsc, stores.workspace]) events.watch(db);
  const storeWork = started.adopt(new StoreWork(stores, events), (work) => work.stop());
  const notifier = started.adopt(options.notifier ?? systemNotifier(), (own) => own.stop());
  const ended = Promise.withResolvers<AppError | null>();
  let endedBy: AppError | null = null;
  const stopping = new AbortController();
  const context: ServiceContext = {
    stores,
    clock,
    secrets: options.secrets ?? new SystemKeyring(stores.authority.workspace_id),
    http: new HttpClient(options.http),
    googleAccess: new GoogleAccess(() => context),
    googleSignIn: new GoogleSignIn(() => context),
    events,
    notifier,
    storeWork,
    queries: new QueryProcesses(stores, stopping.signal),
    mirrors: new Mirrors(stores, stopping.signal),
    mcp: new McpEndpoint(() => context),
    sshDir: options.sshDir ?? join(homedir(), '.ssh'),
    log,
    stopping: stopping.signal,
    jobs: new JobRunner(() => context, options.jobKinds ?? jobKinds),
    scheduler: new Scheduler(() => context, options.dueTasks ?? dueTasks),
    runtime: {
      version: packageJson.version,
      build: options.build ?? null,
      pid: process.pid,
      startedAt: isoUtcNow(),
      launchedBy: options.launchedBy ?? null,
      socketPath,
      mcpPort: options.mcpPort ?? DEFAULT_MCP_PORT,
    },
    requestStop: (fault) => {
      endedBy ??= fault ?? null;
      setImmediate(() => void stop());
    },
  };
  const dispatcher = new Dispatcher(context, handlers, options.checkAnswer ?? null);

  const server = new SocketServer({
    socketPath,
    key,
    log,
    answer: (method, params) => dispatcher.dispatch(method, params, OWNER_CALLER),
  });
  started.defer(() => server.close());
  started.defer(events.listen((event) => server.tell(event)));
  started.defer(() => context.mcp.close());
  // Both before any agent is heard, which would read what isn't clean yet, and could have changed the code by then.
  cleanEarlierImports(stores.workspace);
  await noteCode(stores, listSites(stores.workspace));
  await context.mcp.listen((...call) => dispatcher.dispatch(...call));
  // Nothing is waited for after this: clients call at once, and a job of theirs would be taken for one that was cut short.
  await server.listen();
  started.defer(async () => {
    await context.googleSignIn.cancel();
  });
  context.mirrors.deleteUnneeded().catch(() => {});
  context.mirrors.keepUp();
  context.jobs.begin();
  started.defer(() => context.jobs.stop());
  context.scheduler.begin();
  started.defer(() => context.scheduler.stop());
  started.defer(() => server.stopListening());
  const look = setInterval(() => void endIfLost(context, server), LOOK_AFTER_FOLDERS_MS).unref();
  started.defer(() => clearInterval(look));
  started.use(
    checkWarehouse(layout.gscDb, log, (problems) => {
      // It may have looked at what another program put there. The next start checks what is there by then.
      if (stores.lostFiles().length > 0) return;
      damage.push(...problems);
      context.requestStop(damagedWarehouse());
    }),
  );

  const running = started.move();
  const stop = (): Promise<unknown> => {
    if (!stopping.signal.aborted) {
      stopping.abort();
      void running.disposeAsync().then(() => ended.resolve(endedBy), ended.reject);
    }
    return ended.promise;
  };
  return { context, dispatcher, socketPath, ended: ended.promise, stop };
}

/**
 * Whether a database was closed by its last user and has lost none of its end since. SQLite removes a write-ahead log
 * with its last connection, and misses whole pages itself, but not a part of one.
 */
function closedWhole(database: string): boolean {
  const bytes = (file: string) => statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  return bytes(`${database}-wal`) === 0 && bytes(database) % PAGE_BYTES === 0;
}
