import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openTestWindow, testSettings } from '../testing/test-window.ts';

const OFFER = `{
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob(['<h1>Wéek</h1>']));
  link.download = 'weekly.html';
  link.click();
}`;

test('hands over the files that a page offers, and keeps none, nor one of a killed process', async () => {
  const taken: string[] = [];
  const settings = testSettings();
  const folder = join(settings.folder, 'browser', 'offered');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'left-behind'), 'A client’s week');
  const { page } = await openTestWindow(
    '<title>Offer</title>',
    { onDownload: async ({ name, path }) => void taken.push(name, readFileSync(path, 'utf8')) },
    settings,
  );
  await page.evaluate(OFFER);
  await expect.poll(() => taken).toEqual(['weekly.html', '<h1>Wéek</h1>']);
  await expect.poll(() => readdirSync(folder)).toEqual([]);
});
