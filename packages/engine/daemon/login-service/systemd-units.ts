import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { GENERATED_SERVICE_MARKER } from './service-manager.ts';

export const SERVE_UNIT = `${PRODUCT_SLUG}-serve.service`;
export const RUN_DUE_SERVICE_UNIT = `${PRODUCT_SLUG}-run-due.service`;
export const RUN_DUE_TIMER_UNIT = `${PRODUCT_SLUG}-run-due.timer`;

export const ALL_UNITS = [SERVE_UNIT, RUN_DUE_SERVICE_UNIT, RUN_DUE_TIMER_UNIT];

/** The timer starts the run-due service, which is never enabled itself. */
export const ENABLE_UNITS = [SERVE_UNIT, RUN_DUE_TIMER_UNIT];

/** The first line of every unit file that is ours to replace or delete. */
export const GENERATED_UNIT_MARKER = `# ${GENERATED_SERVICE_MARKER}`;

export interface RenderUnitsOptions {
  cliCommand: string;
  /** Left out by the system packages, whose files are not ours to change. */
  generatedMarker: boolean;
  /** The program's files, where it may be moved or deleted by hand, as in a checkout. */
  programPaths?: string[];
}

/** The unit files' texts by name, in the order of `ALL_UNITS`. */
export function renderUserUnits({
  cliCommand,
  generatedMarker,
  programPaths = [],
}: RenderUnitsOptions): Record<string, string> {
  const limits = startLimits(programPaths);
  const firstLine = generatedMarker ? `${GENERATED_UNIT_MARKER}\n` : '';
  return {
    [SERVE_UNIT]: firstLine + serveUnit(cliCommand, limits),
    [RUN_DUE_SERVICE_UNIT]: firstLine + runDueUnit(cliCommand, limits),
    [RUN_DUE_TIMER_UNIT]: firstLine + RUN_DUE_TIMER,
  };
}

/**
 * Ends what would be tried every five seconds for ever: starting a program that is gone, or one that fails each time,
 * as on a damaged database.
 */
function startLimits(programPaths: string[]): string {
  if (programPaths.length === 0) return '';
  const conditions = programPaths.map((path) => `ConditionPathExists=${path.replaceAll('%', '%%')}\n`);
  return `${conditions.join('')}StartLimitIntervalSec=10min\nStartLimitBurst=10\n`;
}

const serveUnit = (command: string, limits: string) => `[Unit]
Description=${PRODUCT_NAME} background service: scheduled checks and the MCP server for coding agents
After=network-online.target dbus.socket
Wants=network-online.target
${limits}
[Service]
Type=simple
ExecStart=${command} serve --launched-by systemd
# Exit status 0 is also used when another ${PRODUCT_NAME} daemon already owns the workspace, so no restart loop.
Restart=on-failure
RestartSec=5
TimeoutStopSec=20
KillSignal=SIGTERM
# No RuntimeDirectory=: systemd would delete $XDG_RUNTIME_DIR/${PRODUCT_SLUG} (and a live daemon's socket in it) whenever
# this unit stops. The daemon creates that directory itself with mode 0700.
Environment=NODE_ENV=production
# The C library would keep more memory aside for the daemon's threads than they need.
Environment=MALLOC_ARENA_MAX=2
# Preserve XDG_RUNTIME_DIR and SSH_AUTH_SOCK for D-Bus keyring and git operations.
PassEnvironment=XDG_RUNTIME_DIR DBUS_SESSION_BUS_ADDRESS SSH_AUTH_SOCK
# No PrivateTmp= or other sandbox setting that needs a namespace: in a user unit systemd builds those with a
# user namespace, where the daemon cannot see which process is on the other end of its socket and so refuses
# every client.
NoNewPrivileges=true

[Install]
WantedBy=default.target
`;

const runDueUnit = (command: string, limits: string) => `[Unit]
Description=${PRODUCT_NAME} daily scheduled checks
Wants=${SERVE_UNIT}
After=${SERVE_UNIT}
${limits}
[Service]
Type=oneshot
# Asks the daemon (starting it if needed) to run one coalesced scheduler tick and waits for it.
ExecStart=${command} run-due --timeout-minutes 180
TimeoutStartSec=195min
PassEnvironment=XDG_RUNTIME_DIR DBUS_SESSION_BUS_ADDRESS
NoNewPrivileges=true
`;

const RUN_DUE_TIMER = `[Unit]
Description=Run ${PRODUCT_NAME}'s scheduled checks every morning

[Timer]
OnCalendar=*-*-* 06:15:00
RandomizedDelaySec=15m
Persistent=true
Unit=${RUN_DUE_SERVICE_UNIT}

[Install]
WantedBy=timers.target
`;
