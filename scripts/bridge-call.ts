// Calls the application as its window does: `npm run bridge-call sites.create '{"name":"Acme", …}' portfolio.list`.
// The workspace is empty at first and gone afterwards. Several calls in a row build on each other.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { BridgeCall } from '#bridge/bridge-types.ts';
import { stopService } from '#daemon/cli/stop-service.ts';
import { callBridge, openPage } from '#test/world/open-page.ts';
import { buildCli } from './build.ts';
import { installBrowser } from './install-browser.ts';

installBrowser();
await buildCli();
const dataDir = mkdtempSync(join(tmpdir(), 'drumel-bridge-call-'));
const stopped = new Promise<void>((resolve) => {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => resolve());
});
let close = async () => {};
try {
  const opened = await openPage({ dataDir });
  close = opened.close;
  await Promise.race([stopped, makeCalls(opened.page)]);
} finally {
  // First the application, which would start the service anew.
  await close();
  await stopService({ dataDir });
  rmSync(dataDir, { recursive: true, force: true });
}

async function makeCalls(page: Page): Promise<void> {
  for (const { name, input } of callsOf(process.argv.slice(2))) {
    console.log(JSON.stringify(await callBridge(page, name as BridgeCall, input as never), null, 2));
  }
}

/** Each name with the input after it, if there is one. */
function callsOf(args: string[]): { name: string; input: unknown }[] {
  return args.flatMap((name, index) => {
    if (name.startsWith('{')) return [];
    const next = args[index + 1];
    return [{ name, input: next?.startsWith('{') ? JSON.parse(next) : {} }];
  });
}
