import { RUN_DUE_TIMER_UNIT, SERVE_UNIT } from './systemd-units.ts';

/** What systemd says of the user units. */
export interface SystemdUnitsReport {
  available: boolean;
  reason: string | null;
  units: SystemdUnitState[];
  serve: SystemdUnitState | null;
  timer: SystemdUnitState | null;
  installed: boolean;
  enabled: boolean;
  active: boolean;
  /** Whether the user's units go on running after logout; null when it cannot be told. */
  linger: boolean | null;
}

/** One unit, in systemd's own words. */
export interface SystemdUnitState {
  unit: string;
  loadState: string;
  activeState: string;
  subState: string;
  unitFileState: string;
  /** The unit file in use. */
  fragmentPath: string | null;
}

export function unavailableUnits(reason: string): SystemdUnitsReport {
  return { ...unitsReport([], null), available: false, reason };
}

export function unitsReport(units: SystemdUnitState[], linger: boolean | null): SystemdUnitsReport {
  const serve = units.find(({ unit }) => unit === SERVE_UNIT) ?? null;
  return {
    available: true,
    reason: null,
    units,
    serve,
    timer: units.find(({ unit }) => unit === RUN_DUE_TIMER_UNIT) ?? null,
    installed: serve?.loadState === 'loaded',
    enabled: ['enabled', 'enabled-runtime', 'linked'].includes(serve?.unitFileState ?? ''),
    active: ['active', 'activating', 'reloading'].includes(serve?.activeState ?? ''),
    linger,
  };
}

/** What `systemctl show` has to print for `readUnitState`. */
export const UNIT_PROPERTIES = 'LoadState,ActiveState,SubState,UnitFileState,FragmentPath';

export function readUnitState(unit: string, shown: string): SystemdUnitState {
  const properties = new Map(
    shown.split('\n').flatMap((line) => {
      const equals = line.indexOf('=');
      return equals > 0 ? [[line.slice(0, equals).trim(), line.slice(equals + 1).trim()] as const] : [];
    }),
  );
  return {
    unit,
    loadState: properties.get('LoadState') ?? 'unknown',
    activeState: properties.get('ActiveState') ?? 'unknown',
    subState: properties.get('SubState') ?? '',
    unitFileState: properties.get('UnitFileState') ?? '',
    fragmentPath: properties.get('FragmentPath') || null,
  };
}
