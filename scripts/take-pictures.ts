import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';

export const PICTURES = join('dist', 'pictures');
export const THEMES = ['dark', 'light'] as const;
const SIZES = [
  { width: 1440, height: 900 },
  { width: 960, height: 640 },
];
/** A page that still changes after this always does. */
const LONGEST_MS = 6000;
const STILL_MS = 250;

/**
 * Takes pictures of a page at both sizes that the window is made for: as seen, and as a whole where there is more to
 * scroll to. `file` is what their names begin with. Waits for what is loading, unless the page is there to show that.
 */
export async function takePictures(page: Page, file: string, waits = true): Promise<void> {
  mkdirSync(dirname(file), { recursive: true });
  for (const size of SIZES) {
    const name = `${file}-${size.width}`;
    await page.setViewportSize(size);
    await settled(page, waits);
    await page.screenshot({ path: `${name}.png`, animations: 'disabled' });
    console.log(`${name}.png`);
    const more = await outOfSight(page);
    if (more === 0) continue;
    await page.setViewportSize({ ...size, height: size.height + more });
    await settled(page, waits);
    await page.screenshot({ path: `${name}-whole.png`, animations: 'disabled' });
  }
}

/** How much higher the page would have to be to show all: it is the screens in it that scroll, too. */
async function outOfSight(page: Page): Promise<number> {
  const hidden = await page
    .locator('html, main, main *')
    .evaluateAll((parts) =>
      parts
        .filter(
          (part) => part.matches('html') || /auto|scroll/.test(part.computedStyleMap().get('overflow-y')),
        )
        .map((part) => part.scrollHeight - part.clientHeight),
    );
  return Math.max(...hidden);
}

/** Waits until the page stands still, and has everything. */
async function settled(page: Page, waits: boolean): Promise<void> {
  const end = performance.now() + LONGEST_MS;
  let seen = '';
  while (performance.now() < end) {
    const content = await page.content();
    const isLoading = waits && content.includes('aria-busy="true"');
    if (content === seen && !isLoading) return;
    seen = content;
    await pause(STILL_MS);
  }
}
