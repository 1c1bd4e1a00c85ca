/*
 * Keeps two launchd jobs in the user's desktop session, each described by a plist under
 * `Library/LaunchAgents`. Enabling writes the plists first and then unloads, enables and loads
 * each job; disabling unloads the jobs, switches them off and deletes the plists only if asked to.
 * Nothing about the jobs is remembered between calls: status is worked out anew from the files and
 * from what `launchctl print` answers. Commands go through one runner and file access through one
 * `ServiceFs`, and both can be handed in.
 */
import { homedir } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { LAUNCH_AGENT_RUN_DUE_LABEL, LAUNCH_AGENT_SERVE_LABEL } from '#shared/brand.ts';
import { type CommandResult, type CommandRunner, defaultCommandRunner } from './command-runner.ts';
import { renderLaunchAgentPlists } from './launch-agent-plists.ts';
import { changeService, requireSuccess, ServiceChangeError } from './service-change.ts';
import { nodeServiceFs, type ServiceFs } from './service-fs.ts';
import {
  type DisableServiceOptions,
  type EnableServiceOptions,
  GENERATED_SERVICE_MARKER,
  type ServiceChangeResult,
  type ServiceEntry,
  type ServiceManager,
  type ServiceStatusReport,
  unavailableStatus,
} from './service-manager.ts';
import type { ServiceProgram } from './service-program.ts';

/**
 * Status, enabling and disabling walk this list in order, so the service comes before the daily
 * run in reports and in changes.
 */
export const LAUNCH_AGENT_LABELS = [LAUNCH_AGENT_SERVE_LABEL, LAUNCH_AGENT_RUN_DUE_LABEL];

/** Named by its path, so that no other program of that name runs in its place. */
export const LAUNCHCTL = '/bin/launchctl';

/**
 * Bounds bootout, bootstrap, kickstart and kill, and also the whole wait for a job to go away.
 * `print`, `enable` and `disable` pass no limit of their own.
 */
const CHANGE_MS = 30_000;

/**
 * What is left out falls back to the real runner, Node's file system, and the uid and home folder
 * of this process.
 */
export interface LaunchAgentOptions {
  runner?: CommandRunner;
  fs?: ServiceFs;
  uid?: number;
  homeDir?: string;
}

/** The user's two LaunchAgents on macOS: the background service, and its daily run. */
export class LaunchAgentServiceManager implements ServiceManager {
  readonly kind = 'launchd';
  readonly displayName = 'launchd LaunchAgents';
  readonly toolName = 'launchd';
  readonly serveName = LAUNCH_AGENT_SERVE_LABEL;
  readonly launchedBy = 'launchd';
  readonly startCommandText: string;
  readonly supported = true;
  /** Where launchd keeps the jobs of the user's desktop session. */
  readonly domain: string;
  readonly #runner: CommandRunner;
  readonly #fs: ServiceFs;
  readonly #folder: string;

  constructor(options: LaunchAgentOptions = {}) {
    this.#runner = options.runner ?? defaultCommandRunner;
    this.#fs = options.fs ?? nodeServiceFs;
    this.#folder = `${options.homeDir ?? homedir()}/Library/LaunchAgents`;
    // `process.getuid` does not exist on Windows, hence the optional call and the final 0. For uid
    // 501 the domain is `gui/501`.
    this.domain = `gui/${options.uid ?? process.getuid?.() ?? 0}`;
    // `#job` reads `domain`, so this has to come after the line above.
    this.startCommandText = `launchctl kickstart ${this.#job(LAUNCH_AGENT_SERVE_LABEL)}`;
  }

  plistPath(label: string): string {
    return `${this.#folder}/${label}.plist`;
  }

  launchctl(args: string[], timeoutMs?: number): Promise<CommandResult> {
    return this.#runner(LAUNCHCTL, args, timeoutMs);
  }

  async status(): Promise<ServiceStatusReport> {
    const report: ServiceStatusReport = {
      backend: this.kind,
      available: true,
      reason: null,
      installed: true,
      enabled: true,
      active: false,
      installable: true,
      entries: [],
    };
    for (const label of LAUNCH_AGENT_LABELS) {
      const hasPlist = this.#fs.exists(this.plistPath(label));
      const printed = await this.launchctl(['print', this.#job(label)]);
      // A launchctl that can't be started says nothing about the jobs, so the partly filled report
      // is dropped for an unavailable one.
      if (printed.spawnError) return unavailableStatus(this.kind, 'launchctl could not be run.');
      const loaded = printed.code === 0;
      // The pattern has to match a whole line: `state = running` counts however far it is
      // indented, while `state = not running` does not.
      const running = loaded && /^\s*state = running\s*$/m.test(printed.stdout);
      // Both flags begin as true and one job is enough to turn them false, so a single missing
      // plist makes the whole report neither installed nor enabled.
      report.installed &&= hasPlist;
      report.enabled &&= hasPlist && loaded;
      // Only the background service decides this; the daily run is normally idle between its runs.
      if (label === this.serveName) report.active = running;
      report.entries.push(this.#entry(label, hasPlist, loaded, running));
    }
    return report;
  }

  enable({ program, start = true }: EnableServiceOptions): Promise<ServiceChangeResult> {
    return changeService(async ({ steps, wroteUnitFiles }) => {
      const definitions = this.#definitions(program);
      // All paths are checked before the first write, so a foreign file at the second path leaves
      // the first one untouched too.
      for (const [path] of definitions) {
        if (this.#fs.exists(path) && !this.#isGenerated(path)) {
          throw new ServiceChangeError(
            `${path} exists and was not written by Drumel; refusing to overwrite it.`,
          );
        }
      }
      this.#fs.mkdirp(this.#folder);
      for (const [path, text] of definitions) {
        this.#fs.write(path, text);
        // Noted right after each write, so that a launchctl step that fails later still returns
        // the list of files already in place.
        wroteUnitFiles.push(path);
      }
      steps.push(`Wrote ${wroteUnitFiles.length} LaunchAgents to ${this.#folder}`);

      for (const label of LAUNCH_AGENT_LABELS) {
        // A job that is loaded already would go on with its old definition.
        await this.#unload(label);
        // launchd remembers a disabled label across logins and refuses to bootstrap it, so this
        // has to come before the load. It undoes what `disable` left behind.
        await this.#switch('enable', label);
        // Without `start` the job stays unloaded for now; launchd reads the folder again at the
        // next login.
        if (start) await this.#load(label);
      }
      const labels = LAUNCH_AGENT_LABELS.join(', ');
      steps.push(
        start
          ? `launchctl bootstrap ${this.domain} ${labels}`
          : `launchctl enable ${labels} (loads at next login)`,
      );
    });
  }

  /**
   * Compares the full text, so any difference in the rendered plist counts. A missing or foreign
   * file is never outdated, since `#isGenerated` is false for it.
   */
  isOutdated(program: ServiceProgram): boolean {
    return this.#definitions(program).some(
      ([path, text]) => this.#isGenerated(path) && this.#fs.readText(path) !== text,
    );
  }

  disable({ removeGenerated = false }: DisableServiceOptions = {}): Promise<ServiceChangeResult> {
    return changeService(async ({ steps }) => {
      for (const label of LAUNCH_AGENT_LABELS) {
        // Unloading ends the running job, and the switch then keeps launchd from loading it at the
        // next login, even where the plist stays.
        await this.#unload(label);
        await this.#switch('disable', label);
      }
      steps.push(`launchctl bootout and disable ${LAUNCH_AGENT_LABELS.join(', ')}`);
      if (!removeGenerated) return;
      const plists = LAUNCH_AGENT_LABELS.map((label) => this.plistPath(label));
      // A plist without the marker belongs to somebody else and is kept, though its label was
      // unloaded and disabled above.
      const generated = plists.filter((path) => this.#isGenerated(path));
      for (const path of generated) this.#fs.remove(path);
      if (generated.length > 0) {
        steps.push(`Removed ${generated.length} generated LaunchAgents from ${this.#folder}`);
      }
    });
  }

  /**
   * Hands back the result instead of throwing, so callers must look at `code`. A job that isn't
   * loaded can't be kickstarted and gives a code other than 0.
   */
  start(): Promise<CommandResult> {
    return this.launchctl(['kickstart', this.#job(this.serveName)], CHANGE_MS);
  }

  /**
   * Signals the process but leaves the job loaded, so a later `start` needs no bootstrap.
   */
  stop(): Promise<CommandResult> {
    return this.launchctl(['kill', 'SIGTERM', this.#job(this.serveName)], CHANGE_MS);
  }

  enableHints(): string[] {
    return [];
  }

  #job(label: string): string {
    return `${this.domain}/${label}`;
  }

  #definitions(program: ServiceProgram): [path: string, text: string][] {
    const { serve, runDue } = renderLaunchAgentPlists(program);
    return [
      [this.plistPath(LAUNCH_AGENT_SERVE_LABEL), serve],
      [this.plistPath(LAUNCH_AGENT_RUN_DUE_LABEL), runDue],
    ];
  }

  #isGenerated(path: string): boolean {
    // The check for existence comes first because reading a missing file throws.
    return this.#fs.exists(path) && this.#fs.readText(path).includes(GENERATED_SERVICE_MARKER);
  }

  #entry(label: string, hasPlist: boolean, loaded: boolean, running: boolean): ServiceEntry {
    // A missing plist wins over the other two flags: a job still loaded from a deleted file reads
    // as not installed.
    if (!hasPlist) return { name: label, state: 'not installed', path: null };
    const state = loaded ? `loaded · ${running ? 'running' : 'not running'}` : 'installed · not loaded';
    return { name: label, state, path: this.plistPath(label) };
  }

  /** launchd answers at once, but keeps the job until its program has ended, and loads no other in its place before. */
  async #unload(label: string): Promise<void> {
    const deadline = performance.now() + CHANGE_MS;
    // The result is ignored on purpose: bootout also fails for a job that isn't loaded, which is
    // the state wanted here.
    await this.launchctl(['bootout', this.#job(label)], CHANGE_MS);
    // `print` succeeds as long as launchd knows the job, so a code other than 0 ends the wait.
    // Running out of time raises no error here; if the job is still there, the bootstrap that
    // follows reports it.
    while (performance.now() < deadline && (await this.launchctl(['print', this.#job(label)])).code === 0)
      await wait(100);
  }

  async #switch(to: 'enable' | 'disable', label: string): Promise<void> {
    const job = this.#job(label);
    requireSuccess('launchctl', `launchctl ${to} ${job}`, await this.launchctl([to, job]));
  }

  async #load(label: string): Promise<void> {
    // Bootstrap takes the domain and the path of the plist, unlike the other verbs, which take the
    // job's `domain/label`.
    const result = await this.launchctl(['bootstrap', this.domain, this.plistPath(label)], CHANGE_MS);
    requireSuccess('launchctl', `launchctl bootstrap ${this.domain} ${label}`, result);
  }
}
