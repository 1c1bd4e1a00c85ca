import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import type { Notifier } from './alerts/desktop/notifier.ts';
import type { GoogleAccess } from './auth/google-access.ts';
import type { GoogleSignIn } from './auth/google-sign-in.ts';
import type { Clock } from './clock.ts';
import type { EventHub } from './events/event-hub.ts';
import type { JobRunner } from './jobs/job-runner.ts';
import type { Scheduler } from './jobs/scheduler.ts';
import type { ServiceLog } from './log/service-log.ts';
import type { McpEndpoint } from './mcp/mcp-endpoint.ts';
import type { QueryProcesses } from './query/query-processes.ts';
import type { Mirrors } from './repositories/mirrors.ts';
import type { SecretStore } from './secrets/secret-store.ts';
import type { HttpClient } from './sources/http/http-client.ts';
import type { StoreWork } from './store-work/store-work.ts';

export const LAUNCHERS = ['app', 'systemd', 'launchd', 'task-scheduler'] as const;
export type LaunchedBy = (typeof LAUNCHERS)[number];

/** Facts of this run of the service, fixed when it starts. */
export interface Runtime {
  version: string;
  /** Null where it runs from its sources. */
  build: string | null;
  pid: number;
  startedAt: string;
  launchedBy: LaunchedBy | null;
  socketPath: string;
  mcpPort: number;
}

/** What the service's parts work with: every handler, job and domain takes it as an argument. */
export interface ServiceContext {
  readonly stores: WorkspaceManager;
  readonly clock: Clock;
  readonly secrets: SecretStore;
  /** For everything fetched from the internet. */
  readonly http: HttpClient;
  /** The connected account, in whose name Google is asked. */
  readonly googleAccess: GoogleAccess;
  readonly googleSignIn: GoogleSignIn;
  readonly events: EventHub;
  readonly jobs: JobRunner;
  readonly scheduler: Scheduler;
  /** Shows notifications on the owner's desktop. */
  readonly notifier: Notifier;
  /** Long reads and writes, in threads with stores of their own. */
  readonly storeWork: StoreWork;
  /** Runs the SQL that agents send. */
  readonly queries: QueryProcesses;
  /** The service's own copies of the sites' repositories. */
  readonly mirrors: Mirrors;
  /** Where agents connect. */
  readonly mcp: McpEndpoint;
  /** Where the computer's user keeps SSH keys and the servers they know. */
  readonly sshDir: string;
  readonly log: ServiceLog;
  /** Aborted when the service begins to stop, for whoever waits for something that may never come. */
  readonly stopping: AbortSignal;
  readonly runtime: Runtime;
  /** Ends the service cleanly, once what is being answered has been sent. Given a fault, that is why it ended. */
  readonly requestStop: (fault?: AppError) => void;
}

/**
 * What a function takes that needs nothing but what is stored. Whoever takes the whole `service` may also reach the
 * internet, the keyring or a job.
 */
export type Stored = Pick<ServiceContext, 'stores'>;
