// Takes pictures of a page of the window: `node scripts/pictures.ts pieces.html /tmp/pictures`. A full address works
// too. At both sizes that the window is made for, in both palettes, as seen and as a whole.
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { findBrowser } from '#shell/browser/find-browser.ts';

const [page = 'pieces.html', folder = 'pictures'] = process.argv.slice(2);
const SIZES = [
  { width: 1440, height: 900 },
  { width: 960, height: 640 },
];

const server = await createServer({ server: { port: 0 }, logLevel: 'warn' });
await server.listen();
const address = new URL(page, server.resolvedUrls!.local[0]).href;
const browser = await chromium.launch({ executablePath: findBrowser({ name: PRODUCT_NAME }) });
mkdirSync(folder, { recursive: true });

for (const viewport of SIZES) {
  for (const theme of ['dark', 'light'] as const) {
    const tab = await browser.newPage({ viewport, colorScheme: theme });
    // The window starts in the palette it was last seen in; a page that stands alone is told.
    await tab.addInitScript(`localStorage.setItem('${PRODUCT_SLUG}.theme', '${theme}')`);
    await tab.goto(address, { waitUntil: 'networkidle' });
    await tab.locator('html').evaluate((root, value) => root.setAttribute('data-theme', value), theme);
    const title = page
      .split('/')
      .at(-1)!
      .replace(/\.html$/, '');
    const name = join(folder, `${title.replace(/\W+/g, '-')}-${theme}-${viewport.width}`);
    await tab.screenshot({ path: `${name}.png`, animations: 'disabled' });
    await tab.screenshot({ path: `${name}-whole.png`, animations: 'disabled', fullPage: true });
    console.log(`${name}.png`);
    await tab.close();
  }
}
await browser.close();
await server.close();
