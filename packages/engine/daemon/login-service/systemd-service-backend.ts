/*
 * Translates between the interface shared by the login services and the systemd manager it is
 * handed. A status request becomes one fresh query, whose result is cut down to the common report
 * and also kept whole as `details`, where `enableHints` later finds the linger answer. Changes and
 * start or stop requests pass straight through with their options renamed. Nothing is remembered
 * between calls.
 */
import type { CommandResult } from './command-runner.ts';
import type {
  DisableServiceOptions,
  EnableServiceOptions,
  ServiceChangeResult,
  ServiceEntry,
  ServiceManager,
  ServiceStatusReport,
} from './service-manager.ts';
import type { ServiceProgram } from './service-program.ts';
import { SERVE_UNIT } from './systemd-units.ts';
import type { SystemdUnitState, SystemdUnitsReport } from './systemd-units-report.ts';
import type { SystemdUserServiceManager, UnitProgram } from './systemd-user-service-manager.ts';

export const LINGER_HINT =
  'To keep scheduled runs going while you are logged out: loginctl enable-linger "$USER"';

/** Fits the user's systemd units to what every login service offers. */
export class SystemdServiceBackend implements ServiceManager {
  readonly kind = 'systemd';
  readonly displayName = 'systemd user units';
  readonly toolName = 'systemd';
  readonly serveName = SERVE_UNIT;
  readonly launchedBy = 'systemd';
  readonly startCommandText = `systemctl --user start ${SERVE_UNIT}`;
  readonly supported: boolean;
  readonly units: SystemdUserServiceManager;

  constructor(units: SystemdUserServiceManager) {
    this.units = units;
    this.supported = units.supported;
  }

  async status(): Promise<ServiceStatusReport> {
    const details = await this.units.query();
    const { available, reason, installed, enabled, active } = details;
    // An unavailable report has `active: false` merely because it holds no units, so it becomes
    // null here instead of reading as stopped. Its entries are left empty too, or a lone linger
    // row would appear.
    return {
      backend: this.kind,
      available,
      reason,
      installed,
      enabled,
      active: available ? active : null,
      installable: false,
      entries: available ? systemdEntries(details) : [],
      details,
    };
  }

  enable({ program, ...options }: EnableServiceOptions): Promise<ServiceChangeResult> {
    return this.units.enable({ ...inUnits(program), ...options });
  }

  isOutdated(program: ServiceProgram): boolean {
    // Only generated files that are present with other text count, so a missing unit does not make
    // the service outdated.
    return this.units.outdatedUnits(inUnits(program)).length > 0;
  }

  disable({ removeGenerated = false }: DisableServiceOptions = {}): Promise<ServiceChangeResult> {
    return this.units.disable({ removeGeneratedUnits: removeGenerated });
  }

  start(): Promise<CommandResult> {
    return this.units.start();
  }

  stop(): Promise<CommandResult> {
    return this.units.stop();
  }

  /**
   * Only a certain yes suppresses the hint: a linger state of null, or a report without details,
   * still shows it.
   */
  enableHints({ details }: ServiceStatusReport): string[] {
    return details?.linger === true ? [] : [LINGER_HINT];
  }
}

function inUnits({ command, argv }: ServiceProgram): UnitProgram {
  return { cliCommand: command, programPaths: argv };
}

export function systemdEntries({ units, linger }: SystemdUnitsReport): ServiceEntry[] {
  return [
    ...units.map((unit) => ({ name: unit.unit, state: unitState(unit), path: unit.fragmentPath })),
    { name: 'linger', state: linger === null ? 'unknown' : linger ? 'enabled' : 'disabled', path: null },
  ];
}

/**
 * A loaded unit with `enabled`, `active` and `running` gives "enabled · active (running)"; an
 * empty sub-state drops the brackets. A unit that is not loaded shows its load state alone, such
 * as "not-found".
 */
function unitState({ loadState, unitFileState, activeState, subState }: SystemdUnitState): string {
  if (loadState !== 'loaded') return loadState;
  return `${unitFileState || 'unknown'} · ${activeState}${subState && ` (${subState})`}`;
}
