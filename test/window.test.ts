/*
 * Tests the life of the application around its window: what the page can reach, where links lead,
 * and when a window is opened again or the application ends. Most tests start a world with a
 * running service and open the application on its data folder. They compare window ids to tell a
 * new main window from the old one, and close what they opened so that the application can end.
 * The last test runs the built program as a process of its own.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { promisify } from 'node:util';
import { expect, onTestFinished, test, vi } from 'vitest';
import { waitForDaemonExit } from '#engine/daemon/await-daemon.ts';
import { DaemonClient } from '#engine/socket/daemon-client.ts';
import { Application } from '#main/application.ts';
import { openTestWindow, testSettings } from '#shell/testing/test-window.ts';
import { buildApplication, buildCli } from '../scripts/build.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { callBridge, openPage } from './world/open-page.ts';
import { startWorld, type World } from './world/world.ts';

/**
 * With autoSpawn off, the application has to use the service that the world has already started on
 * this folder.
 */
const openOn = ({ dataDir }: World, args: string[] = []) => openPage({ dataDir, autoSpawn: false }, args);

test('the page asks the service and hears of its changes, and reaches nothing else', async () => {
  const world = await startWorld();
  const page = await world.window();
  expect(await callBridge(page, 'app.status', {})).toMatchObject({ ok: true, data: { siteCount: 0 } });
  // It listens before anything changes.
  await page.evaluate(() => {
    const heard = new Promise((resolve) => {
      const { drumel } = globalThis as unknown as {
        drumel: { on(listener: (message: { name: string }) => void): void };
      };
      drumel.on((message) => message.name === 'daemon.event' && resolve(message));
    });
    // The promise is parked on the global object instead of being returned. evaluate would wait
    // for a returned one, and the change that settles it comes only after this call.
    Object.assign(globalThis, { heard });
  });
  await world.call('sites.create', { slug: 'a', name: 'A', domain: 'a.example', url: 'https://a.example/' });
  expect(await page.evaluate('heard')).toMatchObject({
    name: 'daemon.event',
    payload: { type: 'invalidate' },
  });
  // fetch reports a request that could not be made as a TypeError, whereas an answer with an error
  // status would not reject at all.
  expect(await page.evaluate(() => fetch('https://example.com/').catch((error) => error.name))).toBe(
    'TypeError',
  );
});

test('links open their place: one that started the application, and one from a later launch', async () => {
  const world = await startWorld();
  const { page, application, close } = await openOn(world, ['drumel://inbox/digest']);
  onTestFinished(close);
  await expect.poll(() => page.url()).toContain('#/inbox?focus=digest');
  application.launchedAgain(['drumel://inbox']);
  await expect.poll(() => page.url()).toMatch(/#\/inbox$/);
});

test('a later launch opens the main window anew while only another one is left', async () => {
  const world = await startWorld();
  const { application, close } = await openOn(world);
  const first = await application.openMainWindow();
  const { window: other } = await openTestWindow('');
  // Without this, closing the first window would leave the application nothing to stay open for,
  // and the later launch would come too late.
  application.keepOpenFor(other);
  await first.close();
  application.launchedAgain([]);
  const second = await application.openMainWindow();
  expect(second.id).not.toBe(first.id);
  await other.close();
  await second.close();
  await close();
});

test('a launch while the main window is closing opens it anew', async () => {
  const { application, close } = await openOn(await startWorld());
  const ended = vi.fn();
  application.ended.then(ended);
  const first = await application.openMainWindow();
  // Not awaited yet, so that the launch on the next line falls into the closing.
  const closed = first.close();
  application.launchedAgain([]);
  await closed;
  const second = await application.openMainWindow();
  expect(second.id).not.toBe(first.id);
  // The application must not have ended in between, although for a moment its only window was
  // going away.
  expect(ended).not.toHaveBeenCalled();
  await second.close();
  await close();
});

test('closing the window ends the application also while its files are still being built', async () => {
  const application = new Application({
    shell: testSettings(),
    connector: { dataDir: temporaryFolder(), autoSpawn: false, serviceManager: null },
    // A build that never finishes. Both start() and ended have to settle all the same once the
    // window is closed.
    prepare: () => new Promise(() => {}),
  });
  const started = application.start([]);
  const window = await application.openMainWindow();
  await window.close();
  await started;
  await application.ended;
});

test('a window whose browser dies is opened again', async () => {
  const { page, application, close } = await openOn(await startWorld());
  const first = await application.openMainWindow();
  // This session speaks to the whole browser and not to one page, so it can bring the browser
  // down.
  const crash = await page.context().browser()!.newBrowserCDPSession();
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const later = performance.now() + 60_000;
  // The clock stands a minute ahead until it is restored, so to code that reads it the first
  // window has been open for a good while when it dies.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(later);
  // Listened for before the crash is sent, or the event could pass unheard.
  const lost = once(first, 'closed');
  // The browser dies before it can reply, so the failure of this call is expected and dropped.
  crash.send('Browser.crash').catch(() => {});
  await lost;
  const second = await application.openMainWindow();
  expect(second.id).not.toBe(first.id);
  clock.mockRestore();
  await second.close();
  await close();
  expect(told).toHaveBeenCalledOnce();
});

test('without a screen the application says so, and leaves the service running', async () => {
  const dataDir = temporaryFolder();
  const [application] = await Promise.all([buildApplication(), buildCli()]);
  // Both folders are new, so the service found below can only be the one that this run started.
  const env = { ...process.env, DRUMEL_DATA_DIR: dataDir, DRUMEL_USER_DATA: temporaryFolder() };
  const screenless = { ...env, DISPLAY: '', WAYLAND_DISPLAY: '' };
  await expect(
    promisify(execFile)(process.execPath, [application], { env: screenless }),
  ).rejects.toMatchObject({
    code: 1,
    stderr: expect.stringMatching(
      /^\[drumel\] Failed to start: Drumel found no screen for its window, but its background service is running, and `.*` lists .*\.\n$/,
    ),
  });
  const client = new DaemonClient({ dataDir });
  // Asked for before the shutdown, since the wait afterwards needs to know which process has to be
  // gone. The answer also proves that the service outlived the failed start.
  const { pid } = await client.call('daemon.ping');
  await client.call('daemon.shutdown');
  await waitForDaemonExit({ dataDir }, pid);
  client.close();
});
