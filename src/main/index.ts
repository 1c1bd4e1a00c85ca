// The application. The first launch opens its window and stays; a later one hands its arguments over and ends.
// `launch` runs it to its end, and that of the process. `isOutdated` tells whether there is a newer one of the window
// or the service than it opened with.

import { url as debuggerAddress } from 'node:inspector';
import { tmpdir } from 'node:os';
import { resolve } from 'node:path';
import { DisplayMissingError } from '#engine/browser/browser.ts';
import { APP_ROOT } from '#engine/install/app-root.ts';
import { buildOf } from '#engine/install/build-of.ts';
import { readDevOverrides } from '#engine/install/dev-overrides.ts';
import { markInstalledBuild } from '#engine/install/install-manifest.ts';
import { ownCommand } from '#engine/install/own-command.ts';
import { ownUserData, UserDataOverlapError } from '#engine/install/user-data.ts';
import { defaultDataDir } from '#engine/storage/data-dir.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { claimInstance } from '#shell/claim-instance.ts';
import { showNotice } from '#shell/system/dialogs.ts';
import { Application, type ApplicationOptions } from './application.ts';
import { connectorOptions } from './start-up/connector-options.ts';
import { resolveInstalledBuild } from './start-up/installed-build.ts';
import { applyProcessDefaults } from './start-up/process-defaults.ts';

export async function launch(
  prepare?: ApplicationOptions['prepare'],
  isOutdated = () => false,
): Promise<never> {
  try {
    await run(process.argv.slice(2), prepare, isOutdated);
    process.exit(0);
  } catch (error) {
    const message = plainErrorMessage(error);
    console.error(error instanceof UserDataOverlapError ? message : `[drumel] Failed to start: ${message}`);
    await showNotice({ name: PRODUCT_NAME, folder: tmpdir() }, { title: PRODUCT_NAME, message }).catch(
      () => {},
    );
    process.exit(1);
  }
}

async function run(
  args: string[],
  prepare: ApplicationOptions['prepare'],
  isOutdated: () => boolean,
): Promise<void> {
  applyProcessDefaults(process.platform, process.env);
  const installed = resolveInstalledBuild(APP_ROOT);
  // Before anything asks for the data directory, since an installed build has only one.
  markInstalledBuild(installed);
  if (installed && debuggerAddress()) throw new Error(`${PRODUCT_NAME} does not run under a debugger.`);

  const overrides = readDevOverrides(process.env, installed !== null);
  const folder = ownUserData();
  const application = new Application({
    shell: { name: PRODUCT_NAME, folder },
    connector: connectorOptions(installed, overrides),
    playbooksDir: installed?.playbooksDir,
    devServerUrl: overrides.devServerUrl,
    prepare,
  });
  const dataDir = resolve(defaultDataDir());
  const build = buildOf(process.argv[1]) ?? '';
  const isFirst = await claimInstance(
    folder,
    [dataDir, build, ...args],
    ([otherDir, otherBuild, ...laterArgs]) => {
      if (otherDir !== dataDir)
        return `${PRODUCT_NAME} is already open on ${dataDir}. Close its window first.`;
      application.launchedAgain(laterArgs);
      // Whoever follows a link has its place now.
      if (laterArgs.length === 0 && (otherBuild !== build || isOutdated()))
        return `${PRODUCT_NAME} was updated, and its open window is still the old version. Close that window, then start ${PRODUCT_NAME} again.`;
      return undefined;
    },
  );
  if (!isFirst) return;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => {
      application.dispose();
      // Nobody listens any more, so now it ends the process.
      process.kill(process.pid, signal);
    });
  }
  try {
    await application.start(args);
  } catch (error) {
    if (error instanceof DisplayMissingError) throw await withoutScreen(application);
    throw error;
  }
  await application.ended;
}

/** Over a remote login there may be no screen, and still much to do. */
async function withoutScreen(application: Application): Promise<Error> {
  const command = ownCommand();
  const isRunning = await application.connect();
  const rest = isRunning
    ? `but its background service is running, and \`${command} --help\` lists what you can ask of it here`
    : `and its background service did not start: \`${command} doctor\` says why`;
  return new Error(`${PRODUCT_NAME} found no screen for its window, ${rest}.`);
}
