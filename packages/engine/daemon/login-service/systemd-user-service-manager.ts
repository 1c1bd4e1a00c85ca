/*
 * Runs the service through `systemctl --user` and keeps its unit files in the user's systemd
 * folder. Both enabling and disabling first query systemd and stop with an error if it cannot be
 * reached, before any file is touched. Each change then collects its completed steps and written
 * paths in the object that `changeService` hands in. File ownership is judged by the marker at the
 * start of the text: files without it are neither overwritten nor deleted.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, userInfo } from 'node:os';
import { posix } from 'node:path';
import { readTextIfPresent } from '../../storage/read-text.ts';
import {
  type CommandResult,
  type CommandRunner,
  commandOutput,
  defaultCommandRunner,
} from './command-runner.ts';
import { changeService, requireSuccess, type ServiceChange, ServiceChangeError } from './service-change.ts';
import type { ServiceChangeResult } from './service-manager.ts';
import {
  ALL_UNITS,
  ENABLE_UNITS,
  GENERATED_UNIT_MARKER,
  type RenderUnitsOptions,
  renderUserUnits,
  SERVE_UNIT,
} from './systemd-units.ts';
import {
  readUnitState,
  type SystemdUnitState,
  type SystemdUnitsReport,
  UNIT_PROPERTIES,
  unavailableUnits,
  unitsReport,
} from './systemd-units-report.ts';

/**
 * Limits the calls that may start or stop units; queries and `daemon-reload` pass no limit of
 * their own to the runner.
 */
const CHANGE_MS = 30_000;

export interface SystemdUserOptions {
  runner?: CommandRunner;
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
  userName?: string;
  unitDir?: string;
}

/** What the units start. */
export type UnitProgram = Omit<RenderUnitsOptions, 'generatedMarker'>;

/** The user's systemd units: the background service, and the timer of its daily run. */
export class SystemdUserServiceManager {
  readonly supported: boolean;
  readonly #runner: CommandRunner;
  readonly #platform: NodeJS.Platform;
  readonly #userName: string;
  readonly #unitDir: string;

  constructor(options: SystemdUserOptions = {}) {
    this.#runner = options.runner ?? defaultCommandRunner;
    this.#platform = options.platform ?? process.platform;
    this.#userName = options.userName ?? currentUserName();
    this.#unitDir = options.unitDir ?? userUnitDir(options.env ?? process.env);
    this.supported = this.#platform === 'linux';
  }

  systemctl(args: string[], timeoutMs?: number): Promise<CommandResult> {
    return this.#runner('systemctl', ['--user', ...args], timeoutMs);
  }

  /**
   * Asks for the units one after another, and the first failure answers for the whole set, so a
   * report never mixes known and unknown units.
   */
  async query(): Promise<SystemdUnitsReport> {
    if (!this.supported) {
      return unavailableUnits(`systemd user units are only used on Linux (this is ${this.#platform}).`);
    }
    const units: SystemdUnitState[] = [];
    for (const unit of ALL_UNITS) {
      const shown = await this.systemctl(['show', unit, `--property=${UNIT_PROPERTIES}`]);
      if (shown.spawnError) return unavailableUnits('systemctl is not installed or not on PATH.');
      // `systemctl show` exits with 0 even for a unit that does not exist, reporting it as
      // not-found, so another exit code points to the user manager and not to a missing unit.
      if (shown.code !== 0) {
        // Only the first line of the output is quoted; when there is no output, `detail` is an
        // empty string and the brackets are left out.
        const [detail] = commandOutput(shown).split(/\r?\n/);
        return unavailableUnits(`The systemd user manager is not reachable${detail && ` (${detail})`}.`);
      }
      units.push(readUnitState(unit, shown.stdout));
    }
    return unitsReport(units, await this.queryLinger());
  }

  /** Whether the user's units go on running after logout; null when it cannot be told. */
  async queryLinger(): Promise<boolean | null> {
    if (!this.supported || !this.#userName) return null;
    const args = ['show-user', this.#userName, '--property=Linger', '--value'];
    const { code, stdout } = await this.#runner('loginctl', args);
    // A failed call becomes an empty string, which matches neither answer below and so ends as
    // null.
    const linger = code === 0 ? stdout.trim().toLowerCase() : '';
    return linger === 'yes' ? true : linger === 'no' ? false : null;
  }

  /** Where units are loaded, as a system package brings its own, it writes only those of ours that are outdated. */
  enable({ start = true, ...program }: UnitProgram & { start?: boolean }): Promise<ServiceChangeResult> {
    return changeService(async (change) => {
      const { installed } = await this.#reachableUnits();
      // `installed` means that the serve unit is loaded, from whichever folder. If it is not, all
      // units are written; if it is and none of ours is outdated, both the writing and the reload
      // are skipped.
      const units = installed ? this.outdatedUnits(program) : ALL_UNITS;
      if (units.length > 0) {
        this.#writeUnits(units, program, change);
        // systemd must read the new files before `enable`, or it would act on the definitions it
        // loaded earlier.
        await this.#change(change, ['daemon-reload']);
      }
      await this.#change(change, ['enable', ...(start ? ['--now'] : []), ...ENABLE_UNITS], CHANGE_MS);
    });
  }

  disable({ removeGeneratedUnits = false } = {}): Promise<ServiceChangeResult> {
    return changeService(async (change) => {
      const { installed } = await this.#reachableUnits();
      // This comes before the files are deleted, since systemd takes the links to undo from the
      // unit's [Install] section.
      if (installed) await this.#change(change, ['disable', '--now', ...ENABLE_UNITS], CHANGE_MS);
      else change.steps.push('Units are not installed; nothing to disable.');
      // The files are removed within the condition, so the reload follows only if some were
      // deleted. It bypasses `#change`: its outcome neither fails the change nor adds a step.
      if (removeGeneratedUnits && this.#removeGeneratedUnits(change)) await this.systemctl(['daemon-reload']);
    });
  }

  /** The units of ours that were written for another program, or for this one where it was before. */
  outdatedUnits(program: UnitProgram): string[] {
    const texts = renderUserUnits({ ...program, generatedMarker: true });
    return ALL_UNITS.filter((unit) => {
      const present = readTextIfPresent(this.#unitPath(unit));
      // A missing file, one without our marker and one with identical text are all left out.
      // Moving the program changes the rendered paths, and thereby makes its units outdated.
      return present !== null && isGenerated(present) && present !== texts[unit];
    });
  }

  start(): Promise<CommandResult> {
    return this.systemctl(['start', SERVE_UNIT], CHANGE_MS);
  }

  stop(): Promise<CommandResult> {
    return this.systemctl(['stop', SERVE_UNIT], CHANGE_MS);
  }

  async #reachableUnits(): Promise<SystemdUnitsReport> {
    const report = await this.query();
    if (report.available) return report;
    throw new ServiceChangeError(report.reason ?? 'systemd user units are unavailable.');
  }

  async #change(change: ServiceChange, args: string[], timeoutMs?: number): Promise<void> {
    const command = `systemctl --user ${args.join(' ')}`;
    requireSuccess('systemctl', command, await this.systemctl(args, timeoutMs));
    // Reached only once the command was accepted, so the steps list what was done and not what was
    // tried.
    change.steps.push(command);
  }

  #writeUnits(units: string[], program: UnitProgram, change: ServiceChange): void {
    mkdirSync(this.#unitDir, { recursive: true });
    // The marker is always included, as `outdatedUnits` and `#removeGeneratedUnits` recognise our
    // files by it later.
    const texts = renderUserUnits({ ...program, generatedMarker: true });
    for (const unit of units) {
      const path = this.#unitPath(unit);
      const present = readTextIfPresent(path);
      if (present !== null && !isGenerated(present)) {
        throw new ServiceChangeError(
          `${path} exists and was not written by drumel; refusing to overwrite it.`,
        );
      }
      writeFileSync(path, texts[unit]!, { mode: 0o644 });
      // Paths are recorded one by one, so if a later unit is refused, the change still names the
      // files already written.
      change.wroteUnitFiles.push(path);
    }
    change.steps.push(`Wrote ${units.length} unit files to ${this.#unitDir}`);
  }

  /** Whether there were any. */
  #removeGeneratedUnits(change: ServiceChange): boolean {
    // A missing file is read as empty text, which lacks the marker, so `rmSync` is given only
    // paths that were just found.
    const generated = ALL_UNITS.map((unit) => this.#unitPath(unit)).filter((path) =>
      isGenerated(readTextIfPresent(path) ?? ''),
    );
    if (generated.length === 0) return false;
    for (const path of generated) rmSync(path);
    change.steps.push(`Removed ${generated.length} generated unit files from ${this.#unitDir}`);
    return true;
  }

  #unitPath(unit: string): string {
    return `${this.#unitDir}/${unit}`;
  }
}

/**
 * The marker counts only at the very start; the same words further down do not make a file ours.
 */
function isGenerated(unitText: string): boolean {
  return unitText.startsWith(GENERATED_UNIT_MARKER);
}

/**
 * A relative, blank or unset XDG_CONFIG_HOME gives way to `.config` in the home folder. With
 * `/cfg` the result is `/cfg/systemd/user`.
 */
function userUnitDir(env: NodeJS.ProcessEnv): string {
  const configured = env.XDG_CONFIG_HOME?.trim() ?? '';
  const config = posix.isAbsolute(configured) ? configured : posix.join(homedir(), '.config');
  return posix.join(config, 'systemd', 'user');
}

function currentUserName(): string {
  try {
    return userInfo().username;
  } catch {
    // The account has no entry in the system's list of users, as in some containers.
    return process.env.USER ?? '';
  }
}
