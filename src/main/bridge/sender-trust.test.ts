/*
 * Feeds one table of page addresses and sender traits to isTrustedSender. Each row names only what
 * differs from the defaults: a main frame in window 1, a main window with id 1, and no development
 * server.
 */
import { expect, test } from 'vitest';
import { isTrustedSender } from './sender-trust.ts';

const DEV_SERVER = 'http://localhost:5173/';

test.each([
  ['app://drumel/', {}, true],
  ['app://drumel/#/inbox', { devServer: true }, true],
  ['app://drumel/', { isMainFrame: false }, false],
  ['app://drumel/', { windowId: 2 }, false],
  ['app://drumel/', { isClosed: true }, false],
  ['app://drumel.example/', {}, false],
  ['', { devServer: true }, false],
  ['http://localhost:5173/#/inbox', { devServer: true }, true],
  ['http://localhost:5174/', { devServer: true }, false],
  ['http://localhost:5173/', {}, false],
])('a page at %s (%j) is answered: %s', (url, given, expected) => {
  const { windowId = 1, isMainFrame = true, isClosed, devServer }: Record<string, unknown> = given;
  const sender = { windowId, frame: { id: 'frame', url, isMainFrame } } as Parameters<
    typeof isTrustedSender
  >[0];
  // A closed main window is passed as undefined, which no window id equals.
  expect(isTrustedSender(sender, isClosed ? undefined : 1, devServer ? DEV_SERVER : undefined)).toBe(
    expected,
  );
});
