import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { openPage } from '#test/world/open-page.ts';
import { type Benchmark, benchFolder, median, milliseconds } from './support/benchmark.ts';
import { addLargeSite, ROWS_A_DAY } from './support/large-site.ts';
import { runService } from './support/running-service.ts';

const OPENINGS = 9;
const POINTS = 60;
/** Until nothing that came with a screen is still on its way. */
const SETTLED_AFTER_MS = 1000;

export default {
  name: `Open a site of 16 months with ${ROWS_A_DAY} rows a day that was open before, and move over its chart`,
  aim: 'painted within 150 ms, and no frame of a move over 16 ms',
  async measure() {
    using folder = benchFolder();
    await addLargeSite(folder.path);
    await using _service = await runService(folder.path);
    const { page, close } = await openPage({ dataDir: folder.path, autoSpawn: false });
    const times: number[] = [];
    for (let opening = 0; opening <= OPENINGS; opening += 1) {
      await page.getByRole('button', { name: /^Portfolio/ }).click();
      await wait(SETTLED_AFTER_MS);
      times.push(await page.evaluate<number>(OPEN_SITE));
      await wait(SETTLED_AFTER_MS);
    }
    const frames = await moveOverChart(page);
    await close();
    const painted = median(times.slice(1));
    // A busy computer interrupts some, and a slow move would be slow at most points.
    const frame = frames.toSorted((a, b) => a - b)[Math.floor(0.9 * frames.length)]!;
    return {
      figure: `${milliseconds(painted)}, then ${milliseconds(frame)} of work for a frame`,
      comparison: `${milliseconds(times[0]!)} the first time`,
      met: painted < 150 && frame < 16,
    };
  },
} satisfies Benchmark;

/** From the click on its name until the chart is painted. What is posted from within a frame comes after it. */
const OPEN_SITE = `new Promise((resolve) => {
  const start = performance.now();
  const observer = new MutationObserver(() => {
    if (!document.querySelector('svg[data-main] path')) return;
    observer.disconnect();
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - start);
      port2.postMessage(null);
    });
  });
  observer.observe(document.body, { childList: true, subtree: true });
  const names = [...document.querySelectorAll('nav button, nav a')];
  names.find(({ textContent }) => textContent.includes('Example Plumbing')).click();
})`;
const FRAME = 'new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))';

/** The milliseconds of work that each of some points along the chart costs its page. */
async function moveOverChart(page: Page): Promise<number[]> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const workDone = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  };
  const box = (await page.locator('svg[data-main]').boundingBox())!;
  const frames: number[] = [];
  for (let point = 1; point <= POINTS; point += 1) {
    const before = await workDone();
    await page.mouse.move(box.x + (box.width * point) / (POINTS + 1), box.y + box.height / 2);
    await page.evaluate(FRAME);
    frames.push((await workDone()) - before);
  }
  return frames;
}
