import { spawn } from 'node:child_process';
import { commandOutput, defaultCommandRunner } from '#engine/daemon/login-service/command-runner.ts';
import { ownApplication } from '#engine/install/own-command.ts';
import { type AppLink, appLinkTarget, linkTo } from '#shared/app-links/app-link.ts';
import { targetToHash } from '#shared/app-links/target-to-hash.ts';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import type { ServiceContext } from '../service-context.ts';

const DATA_DIR = `${PRODUCT_SLUG.toUpperCase()}_DATA_DIR`;

/** Opens a place in the application, which is started for it when it isn't running. */
export function openPlace({ events, log, runtime, stores }: ServiceContext, place: AppLink): void {
  events.raise({ type: 'open', target: targetToHash(appLinkTarget(place)) });
  const application = ownApplication();
  if (!application) return;
  // A second start hands its link to the application that is running, and ends.
  const command = [...application, linkTo(place)];
  const failed = (why: unknown) => log.error('The application could not be started.', why);
  if (runtime.launchedBy === 'systemd') void startBySystemd(command, stores.layout.root).catch(failed);
  else startApart(command, stores.layout.root).on('error', failed);
}

function startApart([program, ...args]: string[], dataDir: string) {
  const env = { ...process.env, [DATA_DIR]: dataDir };
  const started = spawn(program!, args, { env, detached: true, stdio: 'ignore' });
  started.unref();
  return started;
}

/**
 * Systemd started this service before the session had a screen, and ends all that the service started together with it.
 * The application is therefore started as a unit of its own, which gets the session's present variables.
 */
async function startBySystemd([program, ...args]: string[], dataDir: string): Promise<void> {
  const result = await defaultCommandRunner('systemd-run', [
    '--user',
    '--collect',
    // A service that the application starts outlives it.
    '--property=KillMode=process',
    `--setenv=${DATA_DIR}=${dataDir}`,
    '--',
    program!,
    // Systemd would put variables in.
    ...args.map((arg) => arg.replaceAll('$', '$$$$')),
  ]);
  if (result.code !== 0) throw new Error(result.spawnError ?? commandOutput(result));
}
