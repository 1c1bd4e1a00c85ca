import { type DaemonTarget, pingDaemon, waitForDaemon } from '#engine/daemon/await-daemon.ts';
import { isDefaultDataDir } from '#engine/daemon/log-paths.ts';
import { startByLoginService } from '#engine/daemon/login-service/login-service-switch.ts';
import { earlyExit, startFailure, startOwnDaemon } from '#engine/daemon/own-daemon.ts';
import { installedBuild } from '#engine/install/install-manifest.ts';
import { CLI_NAME, DEFAULT_MCP_PORT } from '#shared/brand.ts';
import { loginService, ownProgram } from './login-service.ts';

/** Right after a login everything starts at once. One that ends early is told of without waiting. */
const START_TIMEOUT_MS = 60_000;

/** Starts a service where none answers: by the login service where that is on, or else one that outlives us. */
export async function ensureService(target: DaemonTarget): Promise<void> {
  if ((await pingDaemon(target)) || (await startLoginService(target))) return;
  const daemon = await startOwnDaemon({
    ...target,
    ...ownProgram(),
    mcpPort: DEFAULT_MCP_PORT,
    env: process.env,
    installed: installedBuild(),
  });
  // Ending with 0 means that another service holds the workspace. That one may still be starting.
  const failed = () => daemon.exitCode !== null && daemon.exitCode !== 0;
  const answer = await waitForDaemon(target, {
    timeoutMs: START_TIMEOUT_MS,
    intervalMs: 50,
    isAborted: failed,
  });
  if (answer) return;
  throw failed()
    ? await earlyExit(daemon)
    : startFailure(`The service did not start in time. Run \`${CLI_NAME} doctor\` for a diagnosis.`);
}

async function startLoginService(target: DaemonTarget): Promise<boolean> {
  if (target.socketPath !== undefined || !isDefaultDataDir(target.dataDir)) return false;
  const manager = loginService();
  const { installed, enabled } = await manager.status();
  if (!installed || !enabled || !(await startByLoginService(manager, ownProgram()))) return false;
  return (await waitForDaemon(target, { timeoutMs: START_TIMEOUT_MS, intervalMs: 50 })) !== null;
}
