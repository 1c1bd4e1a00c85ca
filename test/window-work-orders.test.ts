/*
 * Drives the window in a browser and holds what it shows against what the service has stored. Each
 * test starts a world of its own and sets the stage through service calls. It then opens the page
 * by its hash and finds things by their visible labels. Agents act beside the page, through the
 * dispatcher, a test agent or a connected one, so the window has to follow changes it did not
 * make. Where a state would take long to reach, the test writes it straight into the workspace
 * store. The last test leaves the orders for the addendum in the settings.
 */
import { expect, test } from 'vitest';
import { changeSubmission, getLatestSubmission } from '#engine/storage/control/work-order-submissions.ts';
import { updateWorkOrderVerification } from '#engine/storage/workspace/work-order-progress.ts';
import { agentIn } from './support/agent-in.ts';
import { connectedAgent } from './support/connected-agent.ts';
import { SiteRepository } from './support/site-repository.ts';
import { startWorld } from './world/world.ts';

const SITE = { slug: 'acme', name: 'Acme', domain: 'acme.example', url: 'https://acme.example/' };

// The owner acts through the page, and the agent through the dispatcher. The page is not reloaded
// in between, so whatever it shows of the agent's acts has reached it while it stood open.
test('an order is written in the window, which follows the agent that takes it and answers its question', async () => {
  const { call, window, service } = await startWorld();
  const { site_uid: siteUid } = (await call('sites.create', SITE)).site;
  const page = await window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/work_orders'`);
  await page.getByText('No Work Orders in this lane.').waitFor();
  await page.getByRole('button', { name: 'Create Work Order' }).click();
  // The locator matches only while the title field has the focus, so filling it also proves that
  // opening the form put the cursor there.
  await page.getByLabel('Work Order Title').and(page.locator(':focus')).fill('Name the prices');
  await page.getByLabel('Target URLs').fill('/gas, /hot-water');
  await page.getByLabel('Allowed paths').fill('src/pages/');
  await page.getByRole('button', { name: 'Create Work Order (US$0)' }).click();
  await page.getByText('Created Work Order "Name the prices" (page-refresh).').waitFor();
  const [order] = (await call('workOrders.list', { siteUid })).workOrders;
  // These are JSON texts, compared as strings: "/gas, /hot-water" has to be split at the comma and
  // lose its blank to become ["/gas","/hot-water"].
  expect(order).toMatchObject({ target_urls_json: '["/gas","/hot-water"]', scope_json: '["src/pages/"]' });

  const { profile } = await call('mcp.tokens.create', { name: 'Laptop', grants: ['read', 'write'] });
  const { profile_id: profileId, name, grants } = profile;
  // This is the identity that the dispatcher gets as its third argument. It repeats the name and
  // grants of the new token's profile, so that the claim and the question come from the same
  // agent.
  const agent = { role: 'profile', profileId, name, grants } as const;
  const { id } = order!;
  await service.dispatcher.dispatch('workOrders.claim', { id, action: 'claim' }, agent);
  await service.dispatcher.dispatch('workOrders.ask', { id, question: 'With GST?' }, agent);
  await page.getByText('The agent asks: With GST?').waitFor();
  await page.getByLabel('Your answer').fill('Yes.');
  await page.getByRole('button', { name: 'Send answer' }).click();
  await page.getByText('Answered. The Work Order is now claimed.').waitFor();

  // While one act of the owner's runs, the others wait.
  const { promise: mayRelease, resolve: release } = Promise.withResolvers<void>();
  // Taken before the method is replaced, so that the wrapper below calls the real one and not
  // itself. It is bound because it is called without its object from then on.
  const dispatch = service.dispatcher.dispatch.bind(service.dispatcher);
  service.dispatcher.dispatch = (async (...asked: Parameters<typeof dispatch>) => {
    // Only this method waits for release(). All others pass straight through, so the window can go
    // on reading while the lease is being released.
    if (asked[0] === 'workOrders.claim') await mayRelease;
    return dispatch(...asked);
  }) as typeof dispatch;
  await page.getByLabel('Pull request URL').fill('https://github.com/acme/site/pull/1');
  const acts = ['Release lease', 'Attach PR', 'Cancel Work Order'].map((name) =>
    page.getByLabel('Agent work on this Work Order').getByRole('button', { name }),
  );
  // It reads the state of the moment and does not wait, which is why later checks poll it. The one
  // right after it needs no poll, since nothing is under way yet.
  const areDisabled = () => Promise.all(acts.map((act) => act.isDisabled()));
  expect(await areDisabled()).toEqual([false, false, false]);
  // The second press falls beside the question that the first has opened.
  await acts[0]!.dblclick();
  // The button behind the question has the same name, so the search is confined to the dialog.
  const yes = page.getByRole('alertdialog').getByRole('button', { name: 'Release lease' });
  // Nor does it answer where it falls on an answer.
  await yes.hover();
  // A press with a click count of 2 is what the browser reports for the second half of a double
  // click. Had the dialog taken it for an answer, it would be gone, and the plain click after it
  // would find no button.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await yes.click();
  // The release is still held back at this point, so all three buttons have to be disabled, not
  // only the one that was pressed.
  await expect.poll(areDisabled).toEqual([true, true, true]);
  release();
  await page.getByText('Lease released. The Work Order is ready for another claim.').waitFor();
  // Cancelling is still possible once the lease is gone. It polls because the buttons come back
  // only after the act has ended.
  await expect.poll(() => acts[2]!.isDisabled()).toBe(false);

  await page.getByRole('button', { name: 'Cancel Work Order' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel Work Order' }).click();
  await page.getByText('This Work Order is finished').waitFor();
  expect((await call('workOrders.list', { siteUid })).workOrders).toMatchObject([{ status: 'cancelled' }]);
});

test('on a site without code, an agent hands in the whole text, which the owner copies', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { site_uid: siteUid } = (await world.call('sites.create', SITE)).site;
  const { workOrder } = await world.call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Gas', targetUrls: ['/gas'] },
  });
  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/work_orders'`);
  await page.getByText('No submission yet. Ask a coding agent to carry it out.').waitFor();
  const order = { workOrderId: workOrder.id };
  const { use } = await connectedAgent(world, 'Ada');
  // A summary of blanks counts as empty. The refusal names the field, and the order still takes a
  // proper submission afterwards.
  const empty = await use('work_order_submit', { ...order, summary: ' ' });
  expect(empty).toMatchObject({ isError: true, answer: { details: { field: 'summary' } } });
  // The repeated line has 21 characters, so the text runs to more than 42,000. "End" comes last,
  // without a line break, so that a text cut short anywhere fails the comparisons below.
  const summary = `https://acme.example/gas\n\n# Gas\n\n${'We mend old heaters.\n'.repeat(2_000)}End`;
  await use('work_order_submit', { ...order, summary });
  const { answer } = await use('wait', { ...order, sinceStatus: 'submitted' });
  expect(answer.submission).toMatchObject({ routedToNeedsInput: false, summary });
  // Some programs pass on no more than the beginning.
  expect(JSON.stringify(answer).slice(0, 4_000)).toContain('"routedToNeedsInput":false');
  // It is read here, so it gets the width of both columns, and more than ten lines.
  const column = (await page.getByText('Submission: ').boundingBox())!;
  const text = (await page.getByText('We mend old heaters.').boundingBox())!;
  expect(text.width).toBeGreaterThan(2 * column.width);
  expect(text.height).toBeGreaterThan(200);
  await page.getByRole('button', { name: 'Copy text' }).click();
  // The button changes its name once the text is copied. Pasting before that could bring up older
  // contents of the clipboard.
  await page.getByRole('button', { name: 'Copied' }).waitFor();
  // Any field that keeps line breaks would do. It serves only to read the clipboard back by
  // pasting, and nothing is submitted from it.
  const field = page.getByLabel('Allowed paths (optional)');
  await field.press('ControlOrMeta+V');
  expect(await field.inputValue()).toBe(summary);
});

// The order goes through a check that finds something, one that passes, a branch that moves, and a
// return to ready. The repository is a real one in a folder, so moving the branch is a plain git
// command.
test('the owner has work checked again, is told when its branch moves, and gives it out once more', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call, window } = world;
  const { site_uid: siteUid } = (await call('sites.create', SITE)).site;
  const repository = new SiteRepository({ 'gas.md': '# Gas\n' });
  await call('sites.update', { siteUid, repoPath: repository.folder });
  const { workOrder } = await call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Gas', targetUrls: ['https://acme.example/'] },
  });
  const { id } = workOrder;
  // The branch adds a warranty that no saved fact backs yet, so the first check leaves the order
  // waiting with "Check again". The fact of 10 years, saved further down, lets the second check
  // take it to pr_open.
  repository.branch('gas', { 'gas.md': '# Gas\n10-year warranty\n' });
  await agentIn(world, 'Ada').call('workOrders.submit', { id, branchName: 'gas', async: false });

  const page = await window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/work_orders'`);
  const again = page.getByRole('button', { name: 'Check again' });
  await again.waitFor();
  const fact = { siteUid, factKey: 'warranty_terms', value: '10 years' };
  await call('facts.upsert', { ...fact, sourceKind: 'owner_confirmed' });
  await again.click();
  // It asks the service and not the page, so the poll below ends only when the new status is
  // stored.
  const status = async () => (await call('workOrders.list', { siteUid })).workOrders[0]!.status;
  await expect.poll(status).toBe('pr_open');
  // This commit is never recorded: the first question about it is cancelled, and the second is
  // only read.
  await page.getByLabel('Merged commit SHA').fill('abcdef1');
  const moved = 'the branch stands at another commit than the one that was checked';
  // Looked for before the branch moves, so that its later appearance can only come from the move.
  expect(await page.getByText(moved).count()).toBe(0);
  // It forces the branch back onto main, away from the commit with the warranty that was checked.
  repository.git('branch', '-f', 'gas', 'main');
  await page.getByRole('button', { name: 'Mark merged' }).click();
  // A locator is looked up anew at each use, so this one serves for every question that opens in
  // this test.
  const question = page.getByRole('alertdialog');
  await question.getByText(moved).waitFor();
  await question.getByText('It stands for the whole site, so it freezes no routes.').waitFor();
  await question.getByRole('button', { name: 'Cancel' }).click();
  // The finding outlives the dialog: after cancelling, it stands on the page itself.
  await page.getByText(moved).waitFor();
  await page.getByRole('button', { name: 'Make ready again' }).click();
  await question.getByText('has to be handed in and checked again').waitFor();
  await question.getByRole('button', { name: 'Make ready again' }).click();
  await page.getByText('The Work Order is ready for another claim.').waitFor();
  expect((await call('workOrders.list', { siteUid })).workOrders).toMatchObject([{ status: 'ready' }]);

  // Until the window has read the order again, its earlier form stands there.
  await page.getByLabel('Merged commit SHA').waitFor({ state: 'hidden' });
  // The status is written without starting a check, so it cannot move on by itself while the test
  // reads the question. Filling the field below waits until the window shows the form again.
  updateWorkOrderVerification(world.service.context.stores.workspace, id, { status: 'verifying' });
  await page.getByLabel('Merged commit SHA').fill('abcdef1');
  await page.getByRole('button', { name: 'Mark merged' }).click();
  await question.getByText('This work is still being checked.').waitFor();
});

test('one press selects what is to be saved, and all about a claim is in sight in a smaller window', async () => {
  const { call, service, window } = await startWorld({ seeded: true });
  const { control } = service.context.stores;
  const [order] = (await call('workOrders.list', {})).workOrders.filter(({ title }) =>
    /^Put prices/.test(title),
  );
  const { id, result_json } = getLatestSubmission(control, order!.id)!;
  // The quoted parts are made hard to tell apart: quotation marks within quotation marks, an inch
  // sign that looks like a closing one, a bar and an apostrophe inside a value, and a claim cut
  // off before its inner quotation closes.
  const needsInputReasons = [
    'The price “$49” contradicts your verified fact “prices”. Save this: “Wash: $49 | Dog’s bath: $85”.',
    'No verified fact backs “The “Deluxe” wash: $45”. Save it under the fact key “prices_2”.',
    'No verified fact backs “12” pizza: $20”. Save it under the fact key “prices_3”.',
    'The price “The “Deluxe wash, with…” contradicts your verified fact “prices_4”.',
  ];
  // The rest of the seeded result stays as it was, and only the reasons are replaced.
  const result = { ...JSON.parse(result_json!), needsInputReasons };
  changeSubmission(control, id, { status: 'finished', result });
  const page = await window();
  await page.setViewportSize({ width: 1280, height: 800 });
  // The focus names the order, with its colon written as %3A, so that the page opens on this one
  // and not on another of the seeded orders.
  await page.evaluate(
    `location.hash = '#/site/${order!.site_uid}/work_orders?focus=work-order%3A${order!.id}'`,
  );
  const reasons = page.getByLabel('Agent work on this Work Order').getByText('Needs input: ');
  const field = page.getByLabel('Reason for cancelling');
  // What one click should select in each case, without the quotation marks around it. The claim
  // that was cut off is left out, but the key in the same sentence, prices_4, has to work all the
  // same.
  for (const words of [
    ...['$49', 'prices', 'Wash: $49 | Dog’s bath: $85', 'The “Deluxe” wash: $45', 'prices_2'],
    ...['12” pizza: $20', 'prices_3', 'prices_4'],
  ]) {
    await reasons.getByText(words, { exact: true }).click();
    await page.keyboard.press('ControlOrMeta+C');
    // Emptied each time, so that what was pasted in the round before cannot pass for this one.
    await field.fill('');
    await field.press('ControlOrMeta+V');
    expect(await field.inputValue()).toBe(words);
  }
  const claims = page.getByRole('region', { name: 'Claims found in the change' });
  // The difference is what sticks out sideways. At 0, no column has to be scrolled into sight.
  expect(await claims.evaluate((table) => table.scrollWidth - table.clientWidth)).toBe(0);

  await page.getByRole('row', { name: /Mend 14 links/ }).click();
  await page.getByRole('button', { name: 'Enter merge SHA' }).click();
  await page.getByLabel('Merged commit SHA').and(page.locator(':focus')).waitFor();
});

// Half-typed input is the measure here: if the window moved to another order or built the form
// anew, the field would have lost its text.
test('the order at hand stays open while agents work on others', async () => {
  const { call, clock, service, window } = await startWorld({ dueTasks: [] });
  const { site_uid: siteUid } = (await call('sites.create', SITE)).site;
  const add = (title: string) =>
    call('workOrders.create', { siteUid, kind: 'page_refresh', title, targetUrls: ['/'] });
  const prices = await add('Name the prices');
  const page = await window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/work_orders'`);
  const reason = page.getByLabel('Reason for cancelling');
  await reason.fill('The client has left');
  await clock.advance(1000);
  const menu = await add('Mend the menu');
  await page.getByRole('row', { name: /Mend the menu/ }).waitFor();
  expect(await reason.inputValue()).toBe('The client has left');

  // It writes the status straight into the store, as if the work had been merged, without going
  // through the window's question.
  const merge = ({ workOrder: { id } }: typeof menu) =>
    updateWorkOrderVerification(service.context.stores.workspace, id, { status: 'merged' });
  merge(prices);
  await page.getByRole('button', { name: 'Verification trail' }).click();
  const day = page.getByLabel('Deployment date');
  await day.fill('2026-12-01');
  await clock.advance(1000);
  merge(menu);
  // An option inside a closed list does not count as visible, so waiting for anything more than
  // its presence in the page would never end.
  await page
    .getByRole('option', { name: /Mend the menu.*Confirm deployment/ })
    .waitFor({ state: 'attached' });
  expect(await day.inputValue()).toBe('2026-12-01');

  // Last year's number is soon typed.
  await day.fill('2025-12-01');
  // A press with the wrong year must not settle the matter: the field has to be there still to
  // take the right date.
  await page.getByRole('button', { name: 'Confirm deployment' }).click();
  await day.fill('2026-12-02');
  await page.getByRole('button', { name: 'Confirm deployment' }).click();
  const deployed = async () => {
    const { orders } = await call('site.verificationTrail', { siteUid });
    // An order without a deployment adds nothing to the list. With two merged orders and one
    // confirmed, exactly one date comes out.
    return orders.flatMap(({ deployment }) => deployment?.date ?? []);
  };
  await expect.poll(deployed).toEqual(['2026-12-02']);
});

test('what came of a check is over with its view, and what fails once its owner has left is still told', async () => {
  const { call, internet, service, window } = await startWorld({ dueTasks: [] });
  const { site_uid: siteUid } = (await call('sites.create', SITE)).site;
  const { workOrder } = await call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Gas', targetUrls: ['/gas'] },
  });
  const deployed = { workOrderId: workOrder.id, releaseId: null, commitSha: null, date: '2026-12-01' };
  updateWorkOrderVerification(service.context.stores.workspace, workOrder.id, { status: 'merged' });
  await call('workOrders.confirmDeployment', { siteUid, ...deployed });
  // It holds all that the check wants to find, with the sentence repeated to 180 characters of
  // text. The empty body set later holds none of it and fails.
  const sound = `<nav></nav><h1>Gas</h1><a href="tel:0299999999">Call</a>${'We fix gas heaters. '.repeat(9)}
    <link rel="canonical" href="/gas"><script type="application/ld+json">{ "@type": "Plumber" }</script>`;
  let body = sound;
  let answer = Promise.resolve();
  // It puts an open promise in place of the settled one, so that requests from now on wait. The
  // caller gets the function that lets them go.
  const hold = () => {
    const { promise, resolve } = Promise.withResolvers<void>();
    answer = promise;
    return resolve;
  };
  // The promise is picked when the request arrives, but the body is read only when that promise
  // settles.
  internet.host('acme.example', () =>
    answer.then(() => new Response(body, { headers: { 'content-type': 'text/html' } })),
  );
  const page = await window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/work_orders'`);
  const failure = page.getByRole('alert').filter({ hasText: 'The live page failed its checks' });
  const check = () => page.getByRole('button', { name: 'Check the live page (US$0)' }).click();
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const lens = (name: string) => page.getByRole('tab', { name }).click();
  const isOver = () => failure.waitFor({ state: 'detached' });

  await check();
  const success = page.getByRole('status').filter({ hasText: 'The live page passed' });
  await success.waitFor();
  body = '';
  await check();
  await failure.waitFor();
  // The failure takes the place of the earlier success, and the two do not stand side by side.
  expect(await success.count()).toBe(0);
  // What the site itself was told to do has nothing to do with its orders.
  await press('Run Free Snapshot (US$0)');
  const ofSite = page.getByRole('status').filter({ hasText: 'snapshot' });
  await ofSite.waitFor();
  await press('Verification trail');
  await isOver();
  await press('Work orders');
  await check();
  await failure.waitFor();
  await lens('Reports');
  await isOver();
  expect(await ofSite.count()).toBe(1);

  await lens('Work Orders');
  // Coming back does not revive a message that ended when its view was left.
  expect(await failure.count()).toBe(0);
  let goOn = hold();
  await check();
  // The owner leaves while the page is still held back. The failure arrives afterwards, and since
  // nobody has seen it yet, it has to be told in the other view.
  await lens('Reports');
  goOn();
  await failure.waitFor();

  await lens('Work Orders');
  goOn = hold();
  await check();
  await press('Verification trail');
  // The failure from the round before has to go first. Otherwise the wait after goOn() could be
  // met by the old message.
  await isOver();
  goOn();
  await failure.waitFor();
  // The next check will have something else to say.
  hold();
  // The answer to this check is held and never let go, so the old message can only vanish because
  // a new check began, not because of its outcome.
  await press('Check https://acme.example/gas');
  await isOver();
});

test('an addendum can be read and saved only while the service answers', async () => {
  const { call, window, service } = await startWorld();
  await call('sites.create', SITE);
  await call('playbooks.saveAddendum', { slug: 'common', siteUid: null, content: 'Prices include GST.' });
  const page = await window();
  await page.evaluate(`location.hash = '#/settings/agents'`);
  const addendum = page.getByLabel('Runtime Operator Addendum');
  // The text is loaded after the page has opened, so the field may be empty at first.
  await expect.poll(() => addendum.inputValue()).toBe('Prices include GST.');
  await service.stop();
  await page.getByText('It can be read and changed once the service answers.').waitFor();
  expect(await addendum.isDisabled()).toBe(true);
  // A playbook that is opened now has no addendum that anybody has read.
  await page.getByRole('button', { name: 'page-refresh.md' }).click();
  // The playbook itself still opens with the service stopped, and only its addendum stays locked.
  await page.getByText('page-refresh.md · v').waitFor();
  expect(await addendum.isDisabled()).toBe(true);
});
