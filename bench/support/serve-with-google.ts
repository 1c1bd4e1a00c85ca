// A service in a process of its own, on whose internet there is only what its parent answers. Tells its parent the
// most memory that it has had when asked.

import { startService } from '#daemon/service.ts';
import type { Route } from '#daemon/sources/http/find-route.ts';
import { memorySecrets } from '#test/support/memory-secrets.ts';

const [dataDir, routes] = process.argv.slice(2) as [string, string];
const routeTo: Record<string, Route> = JSON.parse(routes);
// What the system itself remembers as the most is its parent's at first.
let most = 0;
setInterval(() => {
  most = Math.max(most, process.memoryUsage.rss());
}, 50);
process.on('message', () => process.send!(most / 2 ** 20));
const { context } = await startService({
  dataDir,
  secrets: memorySecrets(),
  http: { findRoute: async ({ hostname }) => routeTo[hostname]! },
  dueTasks: [],
  log: { info() {}, warn: console.error, error: console.error },
});
// Google allows so many questions a minute, and waiting for the next minute says nothing about the service.
context.googleAccess.searches.next = async () => {};
