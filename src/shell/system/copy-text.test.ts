import { expect, test } from 'vitest';
import { openTestWindow } from '../testing/test-window.ts';
import { copyText } from './copy-text.ts';

test('copies through the window, whatever the page does with copying', async () => {
  const { window, page } = await openTestWindow('<title>Copy</title><textarea id=field></textarea>');
  await page.evaluate(
    'addEventListener("copy", (e) => { e.clipboardData.setData("text/plain", "page"); e.preventDefault(); }, true)',
  );
  const text = 'Line one\nline "two" — é';
  expect(await copyText(text, window)).toBe(true);
  await page.locator('#field').focus();
  await page.keyboard.press('Control+v');
  expect(await page.locator('#field').inputValue()).toBe(text);
});
