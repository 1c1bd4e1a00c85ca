// A service in a process of its own that confirms a paid run and collects its results, for tests that kill it meanwhile.

import { startService } from '#daemon/service.ts';
import { DaemonClient } from '#engine/socket/daemon-client.ts';
import { SetClock, START } from '../world/set-clock.ts';
import { freePort } from './free-port.ts';
import { memorySecrets } from './memory-secrets.ts';
import { LONGEST_MS } from './patience.ts';

const [dataDir, login, route] = process.argv.slice(2);
const { socketPath } = await startService({
  dataDir,
  clock: new SetClock(START),
  secrets: memorySecrets(new Map([['dataforseo', login!]])),
  http: { findRoute: async () => JSON.parse(route!) },
  log: { info() {}, warn: console.error, error: console.error },
  dueTasks: [],
  mcpPort: await freePort(),
});
const client = new DaemonClient({ socketPath, timeoutMs: LONGEST_MS });
await client.connect(LONGEST_MS);
const address = 'tidewell.example';
const { site } = await client.call('sites.create', {
  slug: 'tidewell',
  name: 'Tidewell',
  domain: address,
  url: `https://${address}/`,
});
const { result } = await client.call('runs.dfs', {
  siteUid: site.site_uid,
  action: 'serp',
  queries: ['a', 'b', 'c'],
});
const { previewId } = result!.preview!;
console.log(JSON.stringify({ previewId, siteUid: site.site_uid }));
await client.call('paid.confirm', { previewId, async: true });
console.log('confirmed');
await client.call('paid.confirm', { previewId });
await client.call('runs.dfs', { action: 'collect_pending' });
console.log('collected');
