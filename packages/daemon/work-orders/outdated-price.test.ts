import { expect, test } from 'vitest';
import { agentIn } from '#test/support/agent-in.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { outdatedPrice } from './outdated-price.ts';
import { lostPrices } from './submission/claims/lost-prices.ts';

test('work that has passed with a price that rises then is told and refused, until it is corrected or the price is back', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(world.service.context.stores.workspace, { slug: 'acme' });
  const repository = new SiteRepository({ 'fees.md': '# Fees\n', 'about.md': '# About\n' });
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  const { ask } = await askBridge(world);
  const ada = agentIn(world, 'Ada');
  const save = (value: string) =>
    world.call('facts.upsert', { siteUid, factKey: 'check_up', value, sourceKind: 'owner_confirmed' });
  const submit = async (id: string, branchName: string, price: string) => {
    repository.branch(branchName, { 'fees.md': `# Fees\n\n- Check-up and clean: ${price}\n` });
    await ada.call('workOrders.submit', { id, branchName, async: false });
  };
  const told = async () => {
    const { items } = await ask('inbox.list', { siteUid });
    const { orders } = await ask('site.verificationTrail', { siteUid });
    return [...items.filter(({ key }) => key.startsWith('wo:')), ...orders].map((each) =>
      'detail' in each ? [each.title, each.detail] : [each.stage, each.reason],
    );
  };

  await save('exam + clean 195');
  const { workOrder } = await world.call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Fees', targetUrls: ['/fees'] },
  });
  const { id } = workOrder;
  await submit(id, 'fees', '$195');
  const ready = await told();
  expect(ready).toMatchObject([
    ['Ready to merge: Fees', expect.anything()],
    ['merge', expect.anything()],
  ]);

  await save('exam + clean 210');
  const what =
    'It says “$195”, and the fact “check_up” has changed since. Don’t merge it: choose “Make ready again”, and have an agent correct it.';
  expect(await told()).toEqual([
    ['Out of date: Fees', what],
    ['blocked', what],
  ]);
  expect(await ask('workOrders.submission', { id, withBranch: true })).toMatchObject({ outdated: what });
  await expect(ask('workOrders.bundlePr', { siteUid, workOrderIds: [id] })).rejects.toThrow(
    /“Fees”: The fact “check_up” has changed since this Work Order was made\. Have the work brought up to date\.$/,
  );
  await save('exam + clean 195');
  expect(await told()).toEqual(ready);

  await save('exam + clean 210');
  await ask('workOrders.releaseLease', { id });
  await ada.call('workOrders.claim', { id, action: 'claim' });
  await submit(id, 'corrected', '$210');
  expect(await told()).toEqual(ready);
});

const PRICES = 'Whitening: $1,850 | Check-up: $195';

test.each([
  ['has risen', 'prices', PRICES, { prices: 'Whitening: $1,900 | Check-up: $195' }, true],
  ['is one of a range that has changed', 'fee', '$1,850 to $2,100', { fee: '$1,900 to $2,100' }, true],
  ['is no longer told', 'fee', '$1,850', { fee: 'Ask for a quote' }, true],
  ['was saved for the work, and has risen', 'fee', undefined, { fee: '$1,900' }, true],
  ['is written otherwise', 'fee', '$1,850', { fee: 'from 1850, with GST' }, false],
  [
    'stands beside one that has risen',
    'prices',
    PRICES,
    { prices: 'Whitening: $1,850 | Check-up: $210' },
    false,
  ],
  ['has moved', 'prices', PRICES, { prices: 'Check-up: $195', whitening: 1850 }, false],
  ['has lost its fact', 'prices', PRICES, {}, false],
])('a price that %s', (_, matchedFactKey, then, now, isOutdated) => {
  const finding = { category: 'price', extracted: '$1,850', status: 'verified', matchedFactKey, detail: '' };
  const audit = { passed: true, verifiedCount: 1, unverifiedCount: 0, findings: [finding] };
  const order = {
    status: 'pr_open',
    claim_audit_json: JSON.stringify(audit),
    facts_snapshot_json: JSON.stringify({ [matchedFactKey]: then }),
  } as const;
  expect(outdatedPrice(order, now) !== null).toBe(isOutdated);
  expect(outdatedPrice({ ...order, status: 'merged' }, now)).toBeNull();
});

test.each([
  ['windows', 'gutters $180, roofs $420, windows $99', false],
  ['roofs', 'gutters $180, roofs $450, windows $90', true],
])(
  'work that says “$180 to $420” for two prices of a fact, once that for %s has risen',
  (_, fees, isLost) => {
    const then = { fees: 'gutters $180, roofs $420, windows $90' };
    expect(lostPrices(then, { fees })('fees', '$180 to $420')).toBe(isLost);
  },
);

test.each([
  ['has been taken out of one', 'check up $195', false],
  ['has risen in one', 'check up $195, whitening $690', true],
])('a price of two facts that %s', (_, fees, isLost) => {
  const then = { fees: 'check up $195, whitening $650', prices: 'Whitening: $650' };
  expect(lostPrices(then, { ...then, fees })('fees', '$650')).toBe(isLost);
});
