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
