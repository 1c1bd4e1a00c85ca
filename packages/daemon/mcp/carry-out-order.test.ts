import { expect, test } from 'vitest';
import { connectedAgent, PROTOCOLS } from '#test/support/connected-agent.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test.each(PROTOCOLS)('an agent that speaks %j carries out a Work Order as it is told', async (protocol) => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const repository = new SiteRepository({ 'src/menu.md': '# Menu\n' });
  const siteUid = siteIn(workspace, { slug: 'bakery' });
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  const { workOrder } = await world.call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Menu', targetUrls: ['/menu'] },
  });
  const { use, profile } = await connectedAgent(world, 'Ada', ['read', 'write'], protocol);
  const other = await connectedAgent(world, 'Grace');
  const told = async (tool: string, args: object) => {
    const { isError, answer } = await use(tool, { ...args });
    expect({ tool, isError, ...answer }).toMatchObject({ isError: false });
    return answer;
  };

  const [found] = (await told('work_order_list', { site: 'bakery', status: 'ready' })).workOrders;
  const order = { workOrderId: found.workOrderId };
  expect(found.workOrderId).toBe(workOrder.id);
  expect(await told('work_order_get', order)).toMatchObject({ package: { targetUrls: ['/menu'] } });
  const claim = { ...order, action: 'claim', idempotencyKey: 'first' };
  const claimed = await told('work_order_claim', claim);
  expect(claimed).toMatchObject({ workOrder: { status: 'claimed', lease_token_id: profile.profile_id } });
  expect(await told('work_order_claim', claim)).toEqual(claimed);
  expect(await other.use('work_order_claim', claim)).toMatchObject({ answer: { code: 'conflict' } });

  const asked = await told('work_order_ask', { ...order, question: 'Which prices?' });
  const { id, status } = asked.workOrder;
  expect(await told('wait', { ...order, sinceStatus: status, timeoutMs: 0 })).toEqual({
    untrusted: expect.any(String),
    ...{ workOrder: { id, status }, changed: false, timedOut: true, openQuestion: { id: asked.event.id } },
  });
  await world.call('workOrders.answer', { id: workOrder.id, answer: 'None.' });
  const seen = await told('wait', { ...order, sinceStatus: status });
  expect(seen).toMatchObject({ changed: true, openQuestion: null });

  repository.branch('menu', { 'src/menu.md': '# Menu\nRye bread\n' });
  const submitted = await told('work_order_submit', {
    ...order,
    branchName: 'menu',
    summary: 'Added bread.',
  });
  expect(submitted.submission.status).toBe('queued');
  const checked = await told('wait', { ...order, sinceStatus: 'submitted' });
  expect(checked).toMatchObject({ changed: true, submission: { status: 'finished' } });
  expect(await told('work_order_submission', order)).toMatchObject({ workOrder: { status: 'pr_open' } });
  const next = expect.stringContaining('once the owner has made it ready again');
  expect(await use('work_order_submit', { ...order, branchName: 'menu' })).toMatchObject({
    answer: { next },
  });

  const ready = async () => {
    const { items } = await world.call('inbox.list', { siteUid });
    return items.filter(({ kind }) => kind === 'work_order_review').map(({ title }) => title);
  };
  expect(await ready()).toEqual(['Ready to merge: Menu']);
  await world.call('workOrders.markMerged', { id: workOrder.id, commitSha: 'abcdef1' });
  expect(await ready()).toEqual(['Merged, but not confirmed as live: Menu']);
});
