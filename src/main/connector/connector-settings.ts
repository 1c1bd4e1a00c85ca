import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createServiceManager } from '#engine/daemon/login-service/create-service-manager.ts';
import type { ServiceManager } from '#engine/daemon/login-service/service-manager.ts';
import { SystemdServiceBackend } from '#engine/daemon/login-service/systemd-service-backend.ts';
import type { SystemdUserServiceManager } from '#engine/daemon/login-service/systemd-user-service-manager.ts';
import type { SpawnProcess } from '#engine/daemon/spawn-daemon.ts';
import { APP_ROOT } from '#engine/install/app-root.ts';
import type { InstalledBuild } from '#engine/install/install-manifest.ts';
import { defaultDataDir } from '#engine/storage/data-dir.ts';
import { DEFAULT_MCP_PORT } from '#shared/brand.ts';
import type { Optional } from '#shared/optional.ts';

export type DaemonConnectorOptions = Optional<{
  dataDir: string;
  /** Used in place of the data directory's own socket. No login service applies then. */
  socketPath: string;
  mcpPort: number;
  /** The command-line program's entry script; null when this build has none. */
  cliEntryPath: string | null;
  /** The script runtime that runs the entry script. */
  runtimeExecutable: string;
  /** The installed command that a login service runs. */
  unitCliCommand: string | null;
  /** Whether a service may be started when none answers. */
  autoSpawn: boolean;
  platform: NodeJS.Platform;
  env: NodeJS.ProcessEnv;
  installed: InstalledBuild | null;
  serviceManager: ServiceManager | null;
  /** Whether the login service may start the service and be changed from here. Otherwise it is only read. */
  usesLoginService: boolean;
  systemd: SystemdUserServiceManager | false;
  spawnImpl: SpawnProcess;
  startTimeoutMs: number;
  /** How long a service may take to answer that it is there, before it counts as silent. */
  firstAnswerMs: number;
  /** How often a connected service is asked whether it is there, and how long it may take to say so. */
  pulseMs: number;
}>;

export type ConnectorSettings = ReturnType<typeof connectorSettings>;

/** The options with their defaults. */
export function connectorSettings(options: DaemonConnectorOptions) {
  const { platform = process.platform, env = process.env } = options;
  return {
    dataDir: options.dataDir ?? defaultDataDir(),
    socketPath: options.socketPath || undefined,
    mcpPort: options.mcpPort ?? DEFAULT_MCP_PORT,
    // Looked for when it is needed: a fresh checkout may still be building it.
    get cliEntryPath() {
      return options.cliEntryPath === undefined ? resolveDefaultCliEntry() : options.cliEntryPath;
    },
    // Our own: a runtime found through the search path may be too old for the service.
    runtimeExecutable: options.runtimeExecutable ?? process.execPath,
    unitCliCommand: options.unitCliCommand ?? null,
    autoSpawn: options.autoSpawn ?? true,
    env,
    installed: options.installed ?? null,
    service: pickServiceManager(options, platform, env),
    usesLoginService: options.usesLoginService ?? true,
    spawnImpl: options.spawnImpl,
    startTimeoutMs: options.startTimeoutMs ?? 12_000,
    firstAnswerMs: options.firstAnswerMs ?? 1500,
    pulseMs: options.pulseMs ?? 5000,
  };
}

/** The bundled command-line program of this checkout, which also runs the service; null when it has not been built. */
function resolveDefaultCliEntry(): string | null {
  const path = join(APP_ROOT, 'cli/dist/cli.js');
  return existsSync(path) ? path : null;
}

/** The login service that was given, or else this platform's; null where there is none. */
function pickServiceManager(
  { serviceManager, systemd, installed = null }: DaemonConnectorOptions,
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): ServiceManager | null {
  if (serviceManager !== undefined) return ifSupported(serviceManager);
  if (systemd !== undefined) return ifSupported(systemd ? new SystemdServiceBackend(systemd) : null);
  return ifSupported(createServiceManager({ platform, env, installed }));
}

function ifSupported(manager: ServiceManager | null): ServiceManager | null {
  return manager?.supported ? manager : null;
}
