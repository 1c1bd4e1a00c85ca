import { expect, test } from 'vitest';
import { isAppUrl, senderAllowed } from './app-origin.ts';

test.each([
  ['app://drumel', true],
  ['app://drumel/index.html#/inbox', true],
  ['APP://DRUMEL/', false],
  ['app://drumel.example/', false],
  ['app://drumel-other', false],
  ['http://localhost:5173/', false],
  ['', false],
  [undefined, false],
])('%s is a page of the application: %s', (url, expected) => {
  expect(isAppUrl(url)).toBe(expected);
});

test("only the main frame of the application's own window is answered", () => {
  const sender = { fromOurWindow: true, mainFrame: true, url: 'app://drumel/' };
  expect(senderAllowed(sender)).toBe(true);
  for (const change of [{ fromOurWindow: false }, { mainFrame: false }, { url: 'https://example.com/' }]) {
    expect(senderAllowed({ ...sender, ...change })).toBe(false);
  }
});
