/*
 * Each row gives a link and what should reach the opener, with null for a link that must be
 * refused. Both the result and the calls of the opener are checked, so a refusal that still opened
 * something would fail.
 */
import { expect, test, vi } from 'vitest';
import { openExternalChecked } from './external-link.ts';

test.each([
  [' https://example.com/a?b=c#d \n', 'https://example.com/a?b=c#d'],
  ['HTTPS://example.com', 'HTTPS://example.com'],
  ['http://example.com/', null],
  ['https://user@example.com/', null],
  ['https://:pass@example.com/', null],
  ['https://example.com/a b', null],
  ['https://exa\u0000mple.com/', null],
  ['https://', null],
  ['file:///etc/passwd', null],
  ['', null],
])('%j opens as %j', async (url, opened) => {
  const open = vi.fn(async () => {});
  const opening = openExternalChecked(url, open);
  if (opened === null) await expect(opening).rejects.toMatchObject({ code: 'forbidden' });
  else await opening;
  expect(open.mock.calls).toEqual(opened === null ? [] : [[opened]]);
});
