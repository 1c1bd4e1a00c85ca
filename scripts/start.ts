// Opens the application, built from its present sources. It starts the service where none runs.
import { pathToFileURL } from 'node:url';
import type { launch } from '../src/main/index.ts';
import { buildApplication, buildCli } from './build.ts';
import { buildWindow } from './build-window.ts';
import { installBrowser } from './install-browser.ts';

installBrowser();
const application = await buildApplication();
process.argv[1] = application;
const program: { launch: typeof launch } = await import(pathToFileURL(application).href);
await program.launch(() => Promise.all([buildWindow(), buildCli()]));
