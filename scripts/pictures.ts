// Takes pictures of the application as it looks after a year of use, at both sizes that the window is made for and in
// both palettes: `npm run pictures` of every screen, `npm run pictures inbox site/tidewell-plumbing/timeline` of some.
// They go into dist/pictures, or into a folder that is named by a path: /tmp/pictures, ./pictures. A page that stands
// alone (`pieces.html`) and a full address work too.
import { isAbsolute, join } from 'node:path';
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { findBrowser } from '#engine/browser/find-browser.ts';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { serveSeeded } from '#test/world/seeded/serve-seeded.ts';
import { installBrowser } from './install-browser.ts';
import { picturesOfScreens } from './pictures-of-screens.ts';
import { PICTURES, THEMES, takePictures } from './take-pictures.ts';

const args = process.argv.slice(2);
const isFolder = (arg: string) => isAbsolute(arg) || arg.startsWith('.');
const isPage = (arg: string) => arg.includes('.html') || URL.canParse(arg);
const folder = args.find(isFolder) ?? PICTURES;
const named = args.filter((arg) => !isFolder(arg));

installBrowser();
const pages = named.filter(isPage);
if (pages.length > 0) await picturesOfPages(pages);
const screens = named.filter((arg) => !isPage(arg));
if (screens.length > 0 || pages.length === 0) {
  const seeded = await serveSeeded();
  try {
    await picturesOfScreens(seeded, folder, screens.length > 0 ? screens : undefined);
  } finally {
    await seeded.stop();
    seeded.forget();
  }
}
process.exit();

async function picturesOfPages(addresses: string[]): Promise<void> {
  const server = await createServer({ server: { port: 0 }, logLevel: 'warn' });
  await server.listen();
  const browser = await chromium.launch({ executablePath: findBrowser({ name: PRODUCT_NAME }) });
  for (const address of addresses) {
    const title = address.split('/').at(-1)!.replace('.html', '').replace(/\W+/g, '-');
    for (const colorScheme of THEMES) {
      const page = await browser.newPage({ colorScheme });
      // The window starts in the palette it was last seen in; a page that stands alone is told.
      await page.addInitScript(`localStorage.setItem('${PRODUCT_SLUG}.theme', '${colorScheme}')`);
      await page.goto(new URL(address, server.resolvedUrls!.local[0]).href, { waitUntil: 'networkidle' });
      await page
        .locator('html')
        .evaluate((root, theme) => root.setAttribute('data-theme', theme), colorScheme);
      await takePictures(page, join(folder, `${title}-${colorScheme}`), false);
      await page.close();
    }
  }
  await browser.close();
  await server.close();
}
