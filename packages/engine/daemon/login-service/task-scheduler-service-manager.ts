/*
 * Sets up the service as two Windows scheduled tasks by calling `schtasks.exe` with XML
 * definitions. The user's account, read once in the constructor, decides the task names and
 * whether enabling is possible at all. Enabling checks both names for foreign tasks, creates the
 * new tasks, then retires those of an earlier version and at last starts the service. Status and
 * disabling take the earlier tasks into account too, but treat a task whose owner is uncertain
 * differently: it may be retired, yet is not reported as this user's setup.
 */
import { tmpdir } from 'node:os';
import { type CommandResult, type CommandRunner, defaultCommandRunner } from './command-runner.ts';
import { isGeneratedTask, legacyTaskOwner, taskXmlDisabled } from './inspect-task-xml.ts';
import { LEGACY_SCHEDULED_TASK_NAMES, scheduledTaskNames, windowsUserId } from './scheduled-task-names.ts';
import { encodeTaskXml, renderScheduledTasks } from './scheduled-task-xml.ts';
import { changeService, requireSuccess, ServiceChangeError } from './service-change.ts';
import { nodeServiceFs, type ServiceFs } from './service-fs.ts';
import {
  type DisableServiceOptions,
  type EnableServiceOptions,
  type ServiceChangeResult,
  type ServiceManager,
  type ServiceStatusReport,
  unavailableStatus,
} from './service-manager.ts';

const CHANGE_MS = 30_000;

export interface TaskSchedulerOptions {
  runner?: CommandRunner;
  fs?: ServiceFs;
  env?: NodeJS.ProcessEnv;
  tmpDir?: string;
}

interface LegacyTask {
  name: string;
  xml: string;
  /** False when it cannot be told whose it is. */
  surelyOwn: boolean;
}

type TaskSetStatus = Pick<ServiceStatusReport, 'installed' | 'enabled' | 'entries'>;

/** The user's two scheduled tasks on Windows: the background service, and its daily run. */
export class TaskSchedulerServiceManager implements ServiceManager {
  readonly kind = 'task-scheduler';
  readonly displayName = 'Task Scheduler tasks';
  readonly toolName = 'Task Scheduler';
  readonly launchedBy = 'task-scheduler';
  readonly supported = true;
  /** The background service's task, then the daily run's. */
  readonly names: readonly [serve: string, runDue: string];
  readonly serveName: string;
  readonly startCommandText: string;
  readonly #account: string | null;
  readonly #runner: CommandRunner;
  readonly #fs: ServiceFs;
  readonly #env: NodeJS.ProcessEnv;
  readonly #tmpDir: string;

  constructor(options: TaskSchedulerOptions = {}) {
    this.#runner = options.runner ?? defaultCommandRunner;
    this.#fs = options.fs ?? nodeServiceFs;
    this.#env = options.env ?? process.env;
    this.#tmpDir = options.tmpDir ?? tmpdir();
    this.#account = windowsUserId(this.#env);
    // Without an account the old shared names merely fill the fields and the status: `enable`
    // refuses, and `disable` neither changes nor deletes tasks under them.
    this.names = this.#account ? scheduledTaskNames(this.#account) : LEGACY_SCHEDULED_TASK_NAMES;
    this.serveName = this.names[0];
    this.startCommandText = `schtasks /Run /TN ${this.serveName}`;
  }

  schtasksRun(args: string[], timeoutMs?: number): Promise<CommandResult> {
    return this.#runner(system32Exe('schtasks.exe', this.#env), args, timeoutMs);
  }

  /** The task's definition, or null when there is no such task or Windows did not answer. */
  async queryXml(name: string): Promise<{ xml: string | null; result: CommandResult }> {
    const result = await this.schtasksRun(['/Query', '/TN', name, '/XML', 'ONE']);
    // Null covers every failed query, so the full result goes along for callers that must tell a
    // missing tool from a missing task.
    return { xml: result.code === 0 ? result.stdout : null, result };
  }

  async status(): Promise<ServiceStatusReport> {
    const tasks = [];
    for (const name of this.names) {
      const { xml, result } = await this.queryXml(name);
      if (result.spawnError) return unavailableStatus(this.kind, 'schtasks.exe could not be run.');
      tasks.push({ name, xml });
    }
    const own = taskSetStatus(tasks);
    // The task definitions do not say whether the service is running, so `active` stays null.
    // Earlier tasks are looked up only when the current pair is incomplete, and the current
    // entries stand if none is surely ours.
    return {
      backend: this.kind,
      available: true,
      reason: null,
      active: null,
      installable: true,
      ...(own.installed ? own : ((await this.legacyStatus()) ?? own)),
    };
  }

  enable({ program, start = true }: EnableServiceOptions): Promise<ServiceChangeResult> {
    return changeService(async ({ steps }) => {
      const userId = this.#account;
      if (!userId) {
        throw new ServiceChangeError('USERNAME is not set, so the task cannot be limited to this user.');
      }
      const conhost = system32Exe('conhost.exe', this.#env);
      const definitions = renderScheduledTasks({ program, userId, conhost });
      // Both names are checked before either task is created, so a foreign task under the second
      // name cannot leave half a setup behind. This matters because `#create` passes /F, which
      // replaces an existing task without asking.
      for (const name of this.names) {
        const present = await this.#presentXml(name);
        if (present !== null && !isGeneratedTask(present)) {
          throw new ServiceChangeError(
            `A scheduled task named ${name} exists and was not made by Drumel; refusing to replace it.`,
          );
        }
      }
      this.#fs.mkdirp(this.#tmpDir);
      await this.#create(this.names[0], definitions.serve);
      await this.#create(this.names[1], definitions.runDue);
      steps.push(`schtasks /Create ${this.names.join(', ')} (for ${userId})`);
      // The earlier tasks go only after both new ones exist; if a creation fails, the old setup is
      // still in place.
      steps.push(...(await this.retireLegacyTasks(true)));
      if (!start) return;
      requireSuccess('schtasks', this.startCommandText, await this.start());
      steps.push(this.startCommandText);
    });
  }

  disable({ removeGenerated = false }: DisableServiceOptions = {}): Promise<ServiceChangeResult> {
    return changeService(async ({ steps }) => {
      // The outcome is not checked, since ending a task that is absent or not running is no reason
      // to stop disabling.
      await this.stop();
      for (const name of this.#account ? this.names : []) {
        const xml = await this.#presentXml(name);
        if (xml === null) continue;
        // A task under our name that we did not generate is only switched off, even when removal
        // was asked for.
        const args = retireArgs(name, removeGenerated && isGeneratedTask(xml));
        const command = `schtasks ${args.join(' ')}`;
        requireSuccess('schtasks', command, await this.schtasksRun(args, CHANGE_MS));
        steps.push(command);
      }
      steps.push(...(await this.retireLegacyTasks(removeGenerated)));
      if (steps.length === 0) steps.push('The scheduled tasks are not installed; nothing to disable.');
    });
  }

  start(): Promise<CommandResult> {
    return this.schtasksRun(['/Run', '/TN', this.serveName], CHANGE_MS);
  }

  stop(): Promise<CommandResult> {
    return this.#end(this.serveName);
  }

  enableHints(): string[] {
    return [];
  }

  /** The tasks that an earlier version made, unless they are known to be another user's. */
  async legacyTasks(): Promise<LegacyTask[]> {
    const tasks: LegacyTask[] = [];
    if (!this.#account) return tasks;
    for (const name of LEGACY_SCHEDULED_TASK_NAMES) {
      const { xml } = await this.queryXml(name);
      // An unreadable or missing task is put down to another user, so it is passed over like a
      // task that is known to be foreign.
      const owner = xml === null ? 'another user' : legacyTaskOwner(xml, this.#account);
      if (xml !== null && owner !== 'another user') {
        tasks.push({ name, xml, surelyOwn: owner === 'this user' });
      }
    }
    return tasks;
  }

  /**
   * Ends an earlier version's tasks, and deletes them or switches them off. Answers what was done; Windows may refuse,
   * since one user cannot change a task of another.
   */
  async retireLegacyTasks(remove: boolean): Promise<string[]> {
    const steps: string[] = [];
    for (const { name } of await this.legacyTasks()) {
      // Deleting or disabling a task does not stop a run in progress, so that is ended first.
      await this.#end(name);
      const args = retireArgs(name, remove);
      const { code } = await this.schtasksRun(args, CHANGE_MS);
      // A refusal only leaves the step out; it does not fail the change that called this.
      if (code === 0) steps.push(`schtasks ${args.join(' ')} (made by an earlier version)`);
    }
    return steps;
  }

  /** How an earlier version set the service up for this user, or null when it did not. */
  async legacyStatus(): Promise<TaskSetStatus | null> {
    // Tasks of uncertain owner are dropped here, as they might show another user's service as this
    // one's.
    const own = (await this.legacyTasks()).filter(({ surelyOwn }) => surelyOwn);
    return own.length > 0 ? taskSetStatus(own) : null;
  }

  /** As `queryXml`, but a missing tool must not pass for a missing task. */
  async #presentXml(name: string): Promise<string | null> {
    const { xml, result } = await this.queryXml(name);
    // Other failures fall through as null, which callers take to mean that there is no such task.
    if (result.spawnError) requireSuccess('schtasks', 'schtasks /Query', result);
    return xml;
  }

  async #create(name: string, xml: string): Promise<void> {
    // The process id keeps two processes that create the same task from sharing a file. The name
    // is the task's own, so the two definitions do not collide either.
    const file = `${this.#tmpDir}\\${name}-${process.pid}.xml`;
    try {
      this.#fs.write(file, encodeTaskXml(xml), 0o600);
      const result = await this.schtasksRun(['/Create', '/TN', name, '/XML', file, '/F'], CHANGE_MS);
      requireSuccess('schtasks', `schtasks /Create /TN ${name}`, result);
    } finally {
      // Runs after a failed write or a refused creation too, so the definition does not stay in
      // the temporary folder.
      this.#fs.remove(file);
    }
  }

  #end(name: string): Promise<CommandResult> {
    return this.schtasksRun(['/End', '/TN', name], CHANGE_MS);
  }
}

function taskSetStatus(tasks: { name: string; xml: string | null }[]): TaskSetStatus {
  const present = tasks.filter(({ xml }) => xml !== null);
  // Only the full pair counts as installed. If one of two tasks is there, `installed` and
  // `enabled` are both false, while the entries still show which one is missing.
  const installed = present.length === 2;
  return {
    installed,
    enabled: installed && present.every(({ xml }) => !taskXmlDisabled(xml!)),
    entries: tasks.map(({ name, xml }) =>
      xml === null
        ? { name, state: 'not installed', path: null }
        : {
            name,
            state: taskXmlDisabled(xml) ? 'disabled' : 'enabled',
            path: `Task Scheduler Library\\${name}`,
          },
    ),
  };
}

/**
 * /F suppresses the confirmation prompt, which nobody could answer here. Without removal the task
 * keeps its definition and is merely disabled.
 */
function retireArgs(name: string, remove: boolean): string[] {
  return remove ? ['/Delete', '/TN', name, '/F'] : ['/Change', '/TN', name, '/DISABLE'];
}

/** One of Windows' own programs by its path, so that no other program of that name runs in its place. */
export function system32Exe(file: string, env: NodeJS.ProcessEnv): string {
  // Both spellings are tried because a plain object, unlike `process.env` on Windows, tells upper
  // from lower case. Blank values are skipped: `D:\Win` gives `D:\Win\System32\schtasks.exe`, and
  // with neither set the path begins with `C:\Windows`.
  const windows = env.SystemRoot?.trim() || env.SYSTEMROOT?.trim() || 'C:\\Windows';
  return `${windows}\\System32\\${file}`;
}
