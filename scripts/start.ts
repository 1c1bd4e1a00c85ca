// Opens the application, built from its present sources. It starts the service where none runs.
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { launch } from '../src/main/index.ts';
import { buildApplication, buildCli, currentCliBuild } from './build.ts';
import { buildWindow, currentWindowBuild } from './build-window.ts';
import { installBrowser } from './install-browser.ts';

// npm starts scripts in the project's folder, but a path counts from where it was typed, as on the command line.
const { INIT_CWD, DRUMEL_DATA_DIR = '' } = process.env;
if (INIT_CWD && DRUMEL_DATA_DIR.trim()) {
  process.env.DRUMEL_DATA_DIR = resolve(INIT_CWD, DRUMEL_DATA_DIR.trim());
}

installBrowser();
const application = await buildApplication();
process.argv[1] = application;
const program: { launch: typeof launch } = await import(pathToFileURL(application).href);
const builds = () => `${currentWindowBuild()} ${currentCliBuild()}`;
/** Those that the window opened with. Until they are made, nothing can be older than its sources. */
let opened: string | undefined;
await program.launch(
  async () => {
    await Promise.all([buildWindow(), buildCli()]);
    opened = builds();
  },
  () => opened !== undefined && opened !== builds(),
);
