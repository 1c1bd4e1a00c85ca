import type { DevOverrides } from '#engine/install/dev-overrides.ts';
import type { InstalledBuild } from '#engine/install/install-manifest.ts';
import type { DaemonConnectorOptions } from '../connector/connector-settings.ts';

/** How this build finds its service, and starts it. */
export function connectorOptions(
  installed: InstalledBuild | null,
  { dataDir, socketPath, mcpPort }: DevOverrides,
): DaemonConnectorOptions {
  const options = { dataDir, socketPath, mcpPort, installed };
  if (installed) {
    return {
      ...options,
      cliEntryPath: installed.cliEntry,
      runtimeExecutable: installed.nodeExecutable ?? undefined,
      unitCliCommand: installed.cliCommand,
    };
  }
  // Elsewhere a checkout leaves the login service to the command line.
  return { ...options, usesLoginService: process.platform === 'linux' };
}
