// Opens the application as it is after a year of use: `npm run world`. Its sites, Google and all else outside are
// stand-ins, so nothing is asked of the internet. The workspace goes when the window closes, but for `-- --keep`.
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { DisplayMissingError } from '#engine/browser/browser.ts';
import { Application } from '#main/application.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { serveSeeded } from '#test/world/seeded/serve-seeded.ts';
import { buildWindow } from './build-window.ts';
import { installBrowser } from './install-browser.ts';
import { picturesOfScreens } from './pictures-of-screens.ts';
import { PICTURES } from './take-pictures.ts';

const { keep } = parseArgs({ options: { keep: { type: 'boolean', default: false } } }).values;

installBrowser();
console.log('Preparing the workspace…');
const [seeded] = await Promise.all([serveSeeded(), buildWindow()]);
const application = new Application({
  shell: { name: PRODUCT_NAME, folder: join(seeded.folder, 'window') },
  connector: { dataDir: seeded.dataDir, autoSpawn: false, serviceManager: null },
});
const stopped = new Promise((resolve) => {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, resolve);
});
console.log(`The workspace is in ${seeded.dataDir}`);
try {
  const window = await application.start([]);
  await Promise.race([application.ended, stopped.then(() => window.close())]);
} catch (error) {
  if (!(error instanceof DisplayMissingError)) throw error;
  console.log('There is no screen to open the window on, so here are pictures of it.');
  await Promise.race([stopped, picturesOfScreens(seeded, PICTURES)]);
} finally {
  await seeded.stop();
  if (!keep) seeded.forget();
}
process.exit();
