// Opens the application, built from its present sources. It starts the service where none runs.
import { pathToFileURL } from 'node:url';
import { buildApplication, buildCli } from './build.ts';
import { buildWindow } from './build-window.ts';
import { installBrowser } from './install-browser.ts';

installBrowser();
const [application] = await Promise.all([buildApplication(), buildWindow(), buildCli()]);
process.argv[1] = application;
await import(pathToFileURL(application).href);
