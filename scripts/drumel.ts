// Runs the command-line program of this checkout, bundled from its present sources.
import { pathToFileURL } from 'node:url';
import { buildCli } from './build.ts';

const entry = await buildCli();
// npm starts scripts in the project's folder, but paths in the arguments count from where they were typed.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD);
process.argv[1] = entry;
await import(pathToFileURL(entry).href);
