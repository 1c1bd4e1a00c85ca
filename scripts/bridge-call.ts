// Calls the application as its window does: `npm run bridge-call sites.create '{"name":"Acme", …}' portfolio.list`.
// The workspace is empty at first and gone afterwards. Several calls in a row build on each other.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { BridgeCall } from '#bridge/bridge-types.ts';
import { stopService } from '#daemon/cli/stop-service.ts';
import { callBridge, openPage } from '#test/world/open-page.ts';
import { buildCli } from './build.ts';
import { installBrowser } from './install-browser.ts';

installBrowser();
await buildCli();
const dataDir = mkdtempSync(join(tmpdir(), 'drumel-bridge-call-'));
const { page, close } = await openPage({ dataDir });
try {
  for (const { name, input } of callsOf(process.argv.slice(2))) {
    console.log(JSON.stringify(await callBridge(page, name as BridgeCall, input as never), null, 2));
  }
} finally {
  // First the application, which would start the service anew.
  await close();
  await stopService({ dataDir });
  rmSync(dataDir, { recursive: true, force: true });
}

/** Each name with the input after it, if there is one. */
function callsOf(args: string[]): { name: string; input: unknown }[] {
  return args.flatMap((name, index) => {
    if (name.startsWith('{')) return [];
    const next = args[index + 1];
    return [{ name, input: next?.startsWith('{') ? JSON.parse(next) : {} }];
  });
}
