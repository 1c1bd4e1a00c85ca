/*
 * Feeds launch arguments to a router whose two callbacks are spies, then looks at what `take`
 * hands over and what was logged. The window and the service are only two flags here, so each test
 * decides when both are ready.
 */
import { expect, test, vi } from 'vitest';
import { AppLinkRouter } from './app-link-router.ts';

const SITE = '019b0f1c-9a00-7000-8000-000000000001';

function router() {
  const onReady = vi.fn();
  const log = vi.fn();
  return { links: new AppLinkRouter(onReady, log), onReady, log };
}

test('a place waits for the window and the service, the newest wins, and it is handed over once', () => {
  const { links, onReady } = router();
  links.accept(['--flag', 'drumel://inbox']);
  links.accept([`DRUMEL://site/${SITE}/check/answering`]);
  links.setWindowReady(true);
  expect(links.take()).toBeNull();
  expect(onReady).not.toHaveBeenCalled();
  links.setDaemonReady(true);
  expect(onReady).toHaveBeenCalledOnce();
  expect(links.take()).toBe(`#/site/${SITE}/timeline?focus=check%3Aanswering`);
  expect(links.take()).toBeNull();
});

test('what opens nothing leaves the waiting place alone, and no log line repeats it', () => {
  const { links, log } = router();
  links.setWindowReady(true);
  links.setDaemonReady(true);
  links.accept(['drumel://inbox/digest']);
  links.accept(['drumel://inbox', 'drumel://inbox/digest']);
  links.accept(['drumel:secret']);
  // Neither argument counts as a link. If both did, one more line about 2 links would be logged
  // below.
  links.accept(['--open=drumel://inbox', ' drumel://inbox']);
  // As a place inside the window it is longer than the link.
  const key = `dead_url:${SITE}:${'!'.repeat(700)}`;
  // The 807 characters logged are 57 up to the key and 750 for the encoded key, in which each
  // colon takes three and "!" stays as it is.
  links.accept([`drumel://site/${SITE}/alert/${encodeURIComponent(key)}`]);
  expect(log.mock.calls).toEqual([
    ['[drumel] Ignored 2 drumel:// links given at once; a link opens only on its own.'],
    ['[drumel] Ignored a drumel:// link that is not one the app opens (13 characters).'],
    ['[drumel] Ignored a drumel:// link that is not one the app opens (807 characters).'],
  ]);
  expect(links.take()).toBe('#/inbox?focus=digest');
});
