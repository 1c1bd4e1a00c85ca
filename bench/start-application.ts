import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { findBrowser } from '#engine/browser/find-browser.ts';
import { readTextIfPresent } from '#engine/storage/read-text.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { type Benchmark, benchFolder, compare, milliseconds } from './support/benchmark.ts';
import { runService } from './support/running-service.ts';

const ROOT = join(import.meta.dirname, '..');
const SURELY_PAINTED_MS = 1000;
const BLANK = 'data:text/html,<title>Blank</title>Blank';

export default {
  name: 'Start the application, until its window has painted',
  aim: 'at most 1.5 times a blank window of the same browser',
  async measure() {
    if (process.platform !== 'linux') return { figure: 'unknown', comparison: 'only on Linux', met: true };
    using folder = benchFolder();
    // Where there is no screen, it does without.
    const hasScreen = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
    const openToQuestions = ['--remote-debugging-port=0', ...(hasScreen ? [] : ['--headless=new'])];
    const dataDir = join(folder.path, 'data');
    const window = join(folder.path, 'window');
    const env = {
      // For a browser that shows nothing, any name will do.
      DISPLAY: ':0',
      ...process.env,
      NODE_OPTIONS: `--import=${import.meta.resolve('./support/open-to-questions.mjs')}`,
      BROWSER_FLAGS: openToQuestions.join(' '),
      DRUMEL_DATA_DIR: dataDir,
      DRUMEL_USER_DATA: window,
    };
    mkdirSync(dataDir, { mode: 0o700 });
    await using _service = await runService(dataDir);

    const start = ['scripts/ready.mjs', 'scripts/start.ts'];
    const ours = () =>
      firstPaint(join(window, 'browser'), () => spawn(process.execPath, start, { cwd: ROOT, env }));
    const profile = join(folder.path, 'blank');
    const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
    const flags = [
      `--user-data-dir=${profile}`,
      `--app=${BLANK}`,
      '--no-first-run',
      ...asRoot,
      ...openToQuestions,
    ];
    const plain = () => firstPaint(profile, () => spawn(findBrowser({ name: PRODUCT_NAME }), flags));

    const medians = await compare(ours, plain);
    return {
      figure: milliseconds(medians.ours),
      comparison: `${milliseconds(medians.plain)} for a blank window`,
      met: medians.ours <= 1.5 * medians.plain,
    };
  },
} satisfies Benchmark;

/** The milliseconds from the start of a process until the page that it opens is painted. */
async function firstPaint(profile: string, start: () => ChildProcess): Promise<number> {
  const portFile = join(profile, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const started = Date.now();
  const child = start();
  let port: string | undefined;
  while (!port) {
    await wait(20);
    port = readTextIfPresent(portFile)?.split('\n')[0];
  }
  // Whoever asks earlier slows it down.
  await wait(SURELY_PAINTED_MS);
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const [page] = browser.contexts()[0]!.pages();
  // On a busy computer it may still be on its way.
  const paint = await page!.waitForFunction(() => {
    const [first] = performance.getEntriesByName('first-paint');
    return first && performance.timeOrigin + first.startTime;
  });
  const painted = (await paint.jsonValue())!;
  const ended = once(child, 'exit');
  const session = await browser.newBrowserCDPSession();
  // It may be gone before it answers.
  session.send('Browser.close').catch(() => {});
  await ended;
  return painted - started;
}
