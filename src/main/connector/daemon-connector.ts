import { existsSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { type DaemonTarget, waitForDaemon, waitForDaemonExit } from '#engine/daemon/await-daemon.ts';
import { isDefaultDataDir } from '#engine/daemon/log-paths.ts';
import {
  type EndDaemon,
  loginServiceProgram,
  type RunningDaemon,
  startByLoginService,
  turnOffLoginService,
  turnOnLoginService,
  unchanged,
} from '#engine/daemon/login-service/login-service-switch.ts';
import type { ServiceChangeResult, ServiceManager } from '#engine/daemon/login-service/service-manager.ts';
import { SystemdServiceBackend } from '#engine/daemon/login-service/systemd-service-backend.ts';
import type { SystemdUserServiceManager } from '#engine/daemon/login-service/systemd-user-service-manager.ts';
import { earlyExit, startFailure, startOwnDaemon } from '#engine/daemon/own-daemon.ts';
import { buildOf } from '#engine/install/build-of.ts';
import { type CallArguments, DaemonClient } from '#engine/socket/daemon-client.ts';
import {
  CallNotSentError,
  CallTimedOutError,
  DaemonRefusedError,
  DaemonUnavailableError,
} from '#engine/socket/link-errors.ts';
import { Listeners } from '#engine/socket/listeners.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { switchNotePath } from '#engine/storage/generations/interrupted-switch.ts';
import { serviceLockHolder } from '#engine/storage/service-lock.ts';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import type { DaemonEvent } from '#shared/daemon-event.ts';
import type { DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import {
  type ConnectorSettings,
  connectorSettings,
  type DaemonConnectorOptions,
} from './connector-settings.ts';
import { untilSilent } from './until-silent.ts';

export type DaemonConnectionState = 'online' | 'starting' | 'offline' | 'restoring';

export interface DaemonConnectionInfo {
  connected: boolean;
  state: DaemonConnectionState;
  /** Whether this run of the application started a service. */
  managedByApp: boolean;
  daemonPid: number | null;
  socketPath: string;
  dataDir: string;
  mcpPort: number;
  lastError: string | null;
  /** Whether the service is of another build than the one that would be started now, as after an update. */
  isOutdated: boolean;
  /** Whether the service is of a newer build than this application, which an update found open. */
  isNewer: boolean;
}

const CONNECTING = 'Connecting to the daemon, and starting it if it is not running.';
const RESTORING = 'A restored backup is being switched in.';
const NO_LOGIN_SERVICE = 'No login service applies to this workspace.';

/** After a sudden end, a database of several gigabytes takes longer to check than a start is waited for. */
const CHECKING_DATABASES =
  'It is running and checks its databases before it answers. With years of figures, that can take some minutes after a sudden end.';

const NOT_FINISHED =
  'The daemon has not finished this yet, and may still do so. Check before you try it again.';

const CONTROL_CALL_MS = 10_000;
const STOP_TIMEOUT_MS = 30_000;
/** A login service that was just turned on has its definitions to read first. */
const EXTRA_ENABLE_MS = 8000;

/**
 * The main process's one link to the service. It connects on demand and starts a service when none answers, but stops
 * one only to change who runs it, or when somebody asks for that.
 */
export class DaemonConnector {
  readonly #settings: ConnectorSettings;
  readonly #target: DaemonTarget;
  readonly #client: DaemonClient;
  readonly #events = new Listeners<[event: DaemonEvent]>();
  readonly #changes = new Listeners<[connected: boolean, message?: string]>();
  #spawnedPid: number | null = null;
  #managedByApp = false;
  #lastDaemonPid: number | null = null;
  #lastError: string | null = null;
  #isOutdated = false;
  /** The build that was there when this application first met a service: its own. */
  #ownBuild: string | null = null;
  #isNewer = false;
  #connecting: Promise<boolean> | null = null;
  /** Under way while the service changes hands. */
  #handover: Promise<void> | null = null;
  #refusal: DaemonRefusedError | null = null;
  #restoring = false;
  /** Whether the last try ended with a service that holds the workspace and has not answered yet. */
  #isSlowToStart = false;
  #isWatched = false;
  #disposed = false;

  constructor(options: DaemonConnectorOptions = {}) {
    this.#settings = connectorSettings(options);
    const { dataDir, socketPath } = this.#settings;
    this.#target = { dataDir, socketPath };
    this.#client = new DaemonClient(this.#target);
    this.#client.onEvent((event) => this.#events.tell(event));
    this.#client.onClose(() => this.#changes.tell(false, 'Disconnected from local daemon.'));
  }

  get socketPath(): string {
    return this.#client.socketPath;
  }

  get state(): DaemonConnectionState {
    if (this.#restoring) return 'restoring';
    if (this.#client.connected) return 'online';
    return this.#connecting || this.#handover || this.#isSlowToStart ? 'starting' : 'offline';
  }

  /** Whether the last try met a service that refused us or stayed silent. */
  get refused(): boolean {
    return this.#refusal !== null;
  }

  /** Null where none applies: it runs only the user's own data directory, on that directory's own socket. */
  get loginService(): ServiceManager | null {
    const { service, socketPath, dataDir } = this.#settings;
    return socketPath === undefined && isDefaultDataDir(dataDir) ? service : null;
  }

  /** The same, unless it is left to the command line. */
  get serviceManager(): ServiceManager | null {
    return this.#settings.usesLoginService ? this.loginService : null;
  }

  get serviceApplies(): boolean {
    return this.serviceManager !== null;
  }

  get systemdManager(): SystemdUserServiceManager | null {
    const manager = this.serviceManager;
    return manager instanceof SystemdServiceBackend ? manager.units : null;
  }

  get systemdApplies(): boolean {
    return this.serviceManager?.kind === 'systemd';
  }

  getConnectionInfo(): DaemonConnectionInfo {
    return {
      connected: this.#client.connected,
      state: this.state,
      managedByApp: this.#managedByApp,
      daemonPid: this.#lastDaemonPid ?? this.#spawnedPid,
      socketPath: this.socketPath,
      dataDir: this.#settings.dataDir,
      mcpPort: this.#settings.mcpPort,
      lastError: this.#lastError,
      isOutdated: this.#isOutdated,
      isNewer: this.#isNewer,
    };
  }

  /** Calling the answer ends the listening. */
  onEvent(listener: (event: DaemonEvent) => void): () => void {
    return this.#events.add(listener);
  }

  /** Calling the answer ends the listening. */
  onConnectionChange(listener: (connected: boolean, message?: string) => void): () => void {
    return this.#changes.add(listener);
  }

  /** While a restored backup is switched in no service is started: it would open the folders that are moving. */
  setRestoring(on: boolean): void {
    if (this.#restoring === on) return;
    this.#restoring = on;
    this.#changes.tell(this.#client.connected, ...(on ? [RESTORING] : []));
  }

  /** Whether a service is connected, after starting one where none answers. A failure is told to the listeners. */
  ensureConnected(): Promise<boolean> {
    if (this.#client.connected) return Promise.resolve(true);
    if (this.#handover) return this.#handover.then(() => this.ensureConnected());
    if (!this.#connecting) {
      // What the last try found out holds until this one knows better.
      const message = this.#isSlowToStart ? CHECKING_DATABASES : CONNECTING;
      this.#connecting = this.#attempt();
      if (!this.#disposed) this.#changes.tell(false, message);
    }
    return this.#connecting;
  }

  async call<Method extends DaemonMethod>(
    method: Method,
    ...args: CallArguments<Method>
  ): Promise<DaemonOutput<Method>> {
    // When that fails, the client's own attempt may still find a service that took long to start.
    const connected = await this.ensureConnected();
    // It would let us wait for every answer anew.
    if (!connected && this.#refusal?.refusal === 'no_answer') throw nothingStarted(this.#refusal);
    if (!connected && this.#isSlowToStart) throw new AppError('maintenance', CHECKING_DATABASES);
    const failedStart = connected ? null : this.#lastError;
    try {
      const result = await this.#client.call(method, ...args);
      this.#lastError = null;
      if (!connected) this.#tellConnected();
      return result;
    } catch (error) {
      if (error instanceof DaemonRefusedError) this.#refusal = error;
      const thrown = explained(error, failedStart);
      this.#lastError = thrown instanceof Error ? thrown.message : String(thrown);
      throw thrown;
    }
  }

  /** Null when the site has no icon, and after any failure. */
  async fetchFavicon(siteUid: string): Promise<{ bytes: Buffer; contentType: string } | null> {
    try {
      const icon = await this.call('sites.favicon', { siteUid }, 3000);
      return icon && { bytes: Buffer.from(icon.dataBase64, 'base64'), contentType: icon.contentType };
    } catch {
      return null;
    }
  }

  /** Hands the service over to the login service, which also starts it from now on. */
  async enableBackgroundService(): Promise<ServiceChangeResult> {
    const manager = this.serviceManager;
    if (!manager) return unchanged(NO_LOGIN_SERVICE);
    if (this.#restoring) return unchanged(RESTORING);
    const program = loginServiceProgram(this.#settings);
    if (manager.kind !== 'systemd' && program.argv.length === 0) {
      return unchanged(
        `The ${manager.displayName} need the absolute paths of the Node.js and CLI shipped with ${PRODUCT_NAME}, and this build has none.`,
      );
    }
    const daemon = await this.#daemonStatus();
    const { result, answers } = await this.#handOver(async () => {
      const result = await turnOnLoginService(manager, program, daemon, this.#endDaemon);
      const timeoutMs = this.#settings.startTimeoutMs + EXTRA_ENABLE_MS;
      return { result, answers: result.ok && (await this.#waitForSocket(timeoutMs)) };
    });
    if (answers) return result;
    await this.ensureConnected();
    if (!result.ok) return result;
    return { ...result, ok: false, error: 'The service was enabled but did not answer in time.' };
  }

  async enableSystemdService(): Promise<ServiceChangeResult> {
    if (!this.systemdApplies) return unchanged('systemd user units do not apply to this workspace.');
    return this.enableBackgroundService();
  }

  /** Takes the service back from the login service. */
  async disableBackgroundService(): Promise<ServiceChangeResult> {
    const manager = this.serviceManager;
    if (!manager) return unchanged(NO_LOGIN_SERVICE);
    const daemon = await this.#daemonStatus();
    const result = await this.#handOver(() => turnOffLoginService(manager, daemon, this.#endDaemon));
    await this.ensureConnected();
    return result;
  }

  /** Ends the service that runs, as somebody asked for, and starts one of the present build. */
  async restartService(): Promise<void> {
    if (this.#restoring) throw startFailure(RESTORING);
    const { pid } = await this.call('daemon.ping', undefined, CONTROL_CALL_MS);
    const hasEnded = await this.#handOver(() => this.#endDaemon.stop(pid));
    const isConnected = await this.ensureConnected();
    if (!hasEnded) throw startFailure('The background service was asked to stop and is still running.');
    if (!isConnected) throw startFailure(this.#lastError ?? 'The background service did not start again.');
  }

  /** Closes the connection. The service goes on running, also one that we started. */
  dispose(): void {
    this.#disposed = true;
    this.#client.close();
  }

  async #attempt(): Promise<boolean> {
    try {
      await this.#connectOrStart();
      this.#connecting = null;
      return true;
    } catch (error) {
      const { message, next } = error instanceof AppError ? error : toPlainAppError(error);
      this.#lastError = next ? `${message} ${next}` : message;
      // Over before anybody hears of it, so that whoever hears of it finds us offline.
      this.#connecting = null;
      this.#changes.tell(false, this.#lastError);
      return false;
    }
  }

  async #connectOrStart(): Promise<void> {
    this.#isSlowToStart = false;
    if (await this.#ping(this.#settings.firstAnswerMs)) return;
    this.#assertMayStart();
    if (await this.#startLoginService()) return;
    this.#assertMayStart();
    await this.#startOwnDaemon();
  }

  /** Connects where a service answers, and starts nothing. */
  async #ping(timeoutMs: number): Promise<boolean> {
    try {
      const { pid, build } = await this.#client.ping(timeoutMs);
      this.#lastDaemonPid = pid;
      const present = buildOf(this.#settings.cliEntryPath);
      this.#ownBuild ??= present;
      this.#isOutdated = build !== null && present !== null && build !== present;
      this.#isNewer = build !== null && build === present && build !== this.#ownBuild;
      this.#lastError = null;
      this.#refusal = null;
      this.#tellConnected();
      return true;
    } catch (error) {
      this.#refusal = error instanceof DaemonRefusedError ? error : null;
      // A service that stays silent keeps the connection open, and would pass for one that answers.
      if (this.#refusal) this.#client.close();
      return false;
    }
  }

  #tellConnected(): void {
    this.#changes.tell(true);
    void this.#watch();
  }

  /** Parts with a service that has stopped answering, so that whoever waits for it hears of that. */
  async #watch(): Promise<void> {
    if (this.#isWatched) return;
    this.#isWatched = true;
    const isSilent = await untilSilent(this.#client, this.#settings.pulseMs);
    this.#isWatched = false;
    if (!isSilent) return;
    this.#refusal = new DaemonRefusedError('no_answer');
    this.#client.close();
    this.#lastError = this.#refusal.message;
    this.#changes.tell(false, this.#lastError);
  }

  #assertMayStart(): void {
    if (this.#refusal) throw nothingStarted(this.#refusal);
    if (this.#restoring) throw startFailure(RESTORING);
    if (!this.#settings.autoSpawn || this.#disposed) throw startFailure('Local daemon is not running.');
    const { dataDir } = this.#settings;
    // A service would make an empty workspace at once, and a folder that is put back would land inside it. Only a
    // restored backup that was about to take its place is waiting for a start.
    const wasMoved = this.#lastDaemonPid !== null && !existsSync(dataDir);
    if (wasMoved && !existsSync(switchNotePath(dataDir))) throw startFailure(dataDirGone(dataDir));
  }

  async #startLoginService(): Promise<boolean> {
    const manager = this.serviceManager;
    const status = await manager?.status().catch(() => null);
    if (!manager || !status?.available || !status.installed || !status.enabled) return false;
    this.#assertMayStart();
    const started = await startByLoginService(manager, this.#settings).catch(() => false);
    return started && (await this.#waitForSocket(this.#settings.startTimeoutMs));
  }

  async #startOwnDaemon(): Promise<void> {
    const daemon = await startOwnDaemon(this.#settings, () => {
      if (this.#spawnedPid === daemon.pid) this.#spawnedPid = null;
    });
    this.#spawnedPid = daemon.pid;
    this.#managedByApp = true;
    const deadline = performance.now() + this.#settings.startTimeoutMs;
    while (performance.now() < deadline && !this.#disposed) {
      if (await this.#ping(800)) return;
      // One that stays silent may still be starting.
      if (this.#refusal?.refusal === 'refused') throw nothingStarted(this.#refusal);
      // Ending with 0 means that another service holds the workspace. That one may still be starting.
      if (daemon.exitCode !== null && daemon.exitCode !== 0) throw await earlyExit(daemon);
      await wait(150);
    }
    this.#isSlowToStart = serviceLockHolder(layoutFor(this.#settings.dataDir).lockDb) !== null;
    if (this.#isSlowToStart) throw startFailure(CHECKING_DATABASES);
    throw startFailure(
      `Timed out waiting for the local daemon to start. Run \`${CLI_NAME} doctor\` for a diagnosis.`,
    );
  }

  async #waitForSocket(timeoutMs: number): Promise<boolean> {
    await waitForDaemon(this.#target, { timeoutMs, isAborted: () => this.#disposed });
    // Also when none answered: one that refuses us must not be taken for none.
    return this.#ping(this.#settings.firstAnswerMs);
  }

  /** Changes who runs the service. Whoever needs a connection meanwhile waits, and so starts none of its own. */
  async #handOver<Result>(change: () => Promise<Result>): Promise<Result> {
    while (this.#connecting || this.#handover) await (this.#connecting ?? this.#handover);
    const { promise, resolve } = Promise.withResolvers<void>();
    this.#handover = promise;
    try {
      return await change();
    } finally {
      this.#handover = null;
      resolve();
    }
  }

  readonly #endDaemon: EndDaemon = {
    stop: async (pid) => {
      await this.#client.call('daemon.shutdown', undefined, CONTROL_CALL_MS).catch(() => {});
      return this.#endDaemon.waitForExit(pid);
    },
    waitForExit: (pid) => {
      this.#client.close();
      this.#changes.tell(false, CONNECTING);
      return waitForDaemonExit(this.#target, pid, { timeoutMs: STOP_TIMEOUT_MS });
    },
  };

  #daemonStatus(): Promise<RunningDaemon> {
    return this.call('daemon.status', undefined, CONTROL_CALL_MS).catch(() => null);
  }
}

function dataDirGone(dataDir: string): string {
  return `The data folder is no longer at ${dataDir}. Put it back, and ${PRODUCT_NAME} goes on with it. Closing ${PRODUCT_NAME} and opening it again starts with an empty one.`;
}

/** The client finds that nobody is there. Why nobody could be started says more. */
function explained(error: unknown, failedStart: string | null): unknown {
  if (error instanceof DaemonRefusedError) return nothingStarted(error);
  // Both name the method, which says nothing to people.
  if (error instanceof CallTimedOutError) return new AppError('timeout', NOT_FINISHED);
  if (error instanceof CallNotSentError) return new DaemonUnavailableError();
  return error instanceof DaemonUnavailableError && failedStart
    ? new DaemonUnavailableError(failedStart)
    : error;
}

/** A refusal, in the words of an application that would otherwise have started a service. */
function nothingStarted({ code, message, details, whatHelps }: DaemonRefusedError): AppError {
  return new AppError(
    code,
    `${message} Nothing was started in its place, because the running daemon holds the workspace.`,
    details,
    whatHelps,
  );
}
