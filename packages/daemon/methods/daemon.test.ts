/*
 * Starts a whole service in a test world and asks it through its own methods, so the answers pass
 * the same way as for a real caller. The status test fills two equal sites, marks one for removal
 * and compares counts, uptime and addresses with the service's own context. The shutdown test
 * needs both an answer and an end of the service.
 */
import { expect, test } from 'vitest';
import { upsertCrawlFinding } from '#engine/storage/workspace/crawl-findings.ts';
import { SITE_PURGE_MARKER_PREFIX } from '#engine/storage/workspace/site-removal.ts';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { startWorld } from '#test/world/world.ts';

test('the status tells what the Inbox holds, without sites that are being removed', async () => {
  const world = await startWorld({ launchedBy: 'systemd', dueTasks: [] });
  const { workspace } = world.service.context.stores;
  for (const slug of ['kept', 'removed']) {
    const { site_uid: siteUid, url } = upsertSite(workspace, {
      slug,
      name: slug,
      url: `https://${slug}.example.com/`,
    });
    // The index from entries() gives each finding its own pageUrl, so a site holds three: one high
    // and two medium.
    for (const [page, severity] of (['high', 'medium', 'medium'] as const).entries()) {
      const finding = { severity, title: 'Quick win', detail: 'Near the top', pageUrl: `${url}${page}` };
      upsertCrawlFinding(workspace, { siteUid, findingKind: 'quick_win', ...finding });
    }
    // The marked site keeps its findings. If it were counted, the totals would be 2, 4 and 6.
    if (slug === 'removed') workspace.setMeta(SITE_PURGE_MARKER_PREFIX + siteUid, '{}');
  }
  await world.clock.advance(90_000);

  const { pid, version, startedAt, socketPath } = await world.call('daemon.ping');
  expect(pid).toBe(process.pid);
  expect(await world.call('daemon.status')).toMatchObject({
    pid,
    version,
    startedAt,
    socketPath,
    uptimeMs: 90_000,
    dataDir: world.dataDir,
    mcpAddress: world.service.context.mcp.address,
    mcpPort: world.service.context.runtime.mcpPort,
    siteCount: 1,
    triageCounts: { high: 1, medium: 2, info: 0, total: 3 },
    runtime: { launchedBy: 'systemd', scheduler: { intervalMs: 5 * MINUTE_MS } },
  });
});

test('a service that is asked to stop answers first', async () => {
  const { call, service } = await startWorld();
  expect(await call('daemon.shutdown')).toEqual({ ok: true });
  await service.ended;
});
