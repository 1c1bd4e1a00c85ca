// Runs the service until stopped, unless one is running: there is no window yet to show what it does.
import { pathToFileURL } from 'node:url';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { buildCli } from './build.ts';

// Whoever started this may be killed without passing that on, and the service would run on unseen.
const starter = process.ppid;
setInterval(() => process.ppid === starter || process.kill(process.pid, 'SIGTERM'), 500).unref();

console.log(`${PRODUCT_NAME} has no window yet. This runs its background service, which you can ask with`);
console.log(`\`npm run --silent ${CLI_NAME} -- status\` in another terminal.\n`);
const entry = await buildCli();
process.argv = [process.execPath, entry, 'serve'];
await import(pathToFileURL(entry).href);
