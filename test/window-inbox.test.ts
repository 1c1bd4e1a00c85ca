/*
 * Runs the Inbox in a browser page against a started world, and changes that world from outside
 * the page as well as through it. Findings are written straight into the workspace store, or state
 * is changed through `world.call`, and the page is then expected to follow without being reloaded
 * by the test. Most steps use the keyboard, so where the focus lands after an action is part of
 * what is checked. The page's date is fixed to the test's own, which lets dates shown on screen be
 * compared with dates computed here. Assertions about stored state go back to the service, not to
 * the page.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { JobPause } from '#daemon/jobs/job.ts';
import { type FindingInput, replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { getSiteBySlug } from '#engine/storage/workspace/sites.ts';
import { DAY_MS } from '#shared/durations.ts';
import { jobTable } from './support/job-table.ts';
import { LONGEST_MS } from './support/patience.ts';
import { siteIn } from './support/workspace-store.ts';
import { startWorld, type World } from './world/world.ts';

async function openInbox(world: World): Promise<Page> {
  const page = await world.window();
  // The page takes its date from the test process, so "in 7 days" on screen is counted from the
  // same instant as Date.now() here. Playwright's fixed time holds the date still but leaves the
  // page's timers running.
  await page.clock.setFixedTime(new Date());
  await page.getByRole('list', { name: 'Open entries' }).waitFor();
  return page;
}

/** What a crawl found last, and the service's word that it did. */
function crawl({ service }: World, siteUid: string, findings: Partial<FindingInput>[]): void {
  const { stores, events } = service.context;
  // The position in the list gives the page address, and the finding is spread last so that it
  // overrides the defaults. An empty object at position 0 becomes the medium "The page has no
  // title" on page /0. Passing the same findings in the same order again therefore describes the
  // same problems.
  const whole = findings.map((finding, at) => ({
    pageUrl: `https://acme.example/${at}`,
    severity: 'medium' as const,
    title: 'The page has no title',
    detail: '',
    evidence: { rule: 'title' },
    ...finding,
  }));
  replaceFindingsForKind(stores.workspace, siteUid, 'crawl', whole);
  // Raised after the write, because a page that reads again on this event has to find the new
  // findings in the store.
  events.raise({ type: 'invalidate', domain: 'triage' });
}

/**
 * A locator is looked up anew at each use, so this follows the focus as it moves and isn't tied to
 * the element focused first.
 */
const focused = (page: Page) => page.locator(':focus');
const entry = (page: Page, name: RegExp) => page.getByRole('listitem', { name });

test('entries are put aside and fetched back by keyboard alone, and return early when they get worse', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(world.service.context.stores.workspace, { slug: 'acme', name: 'Acme' });
  const link = { title: 'A link leads nowhere', evidence: { rule: 'link' } };
  const heading = { title: 'There is no heading', evidence: { rule: 'heading' } };
  crawl(world, siteUid, [{}, link, heading]);
  const page = await openInbox(world);
  const { keyboard } = page;
  // Keys go one after the other, since each acts on whatever the key before it focused.
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key);
  };
  // Direct children are taken, so list items nested inside an entry don't add to the three.
  const names = await page.getByRole('list', { name: 'Open entries' }).locator('> li').allInnerTexts();
  expect(names).toHaveLength(3);

  // To the second row, past its explanation and its primary action, to the snooze of one week.
  await press('j', 'Tab', 'Tab', 'Tab', 'Enter');
  // Enter on the snooze button opens the choices with the keyboard on the first, "1 day". Escape
  // must close them and give the focus back to the button, or the Enter that follows would open
  // nothing.
  await focused(page).getByText('1 day').waitFor();
  await press('Escape');
  await page.getByRole('button', { name: '1 day' }).waitFor({ state: 'detached' });
  // Two Tabs lead from "1 day" to the third choice, one week. The message below proves it by its
  // date, and the weekday may come with or without a comma.
  await press('Enter', 'Tab', 'Tab', 'Enter');
  const message = page.getByRole('status').filter({ hasText: 'Snoozed “' });
  expect(await message.innerText()).toMatch(/” until Mon,? 14 Dec.* It comes back sooner if it gets worse\./);
  await page.getByRole('tab', { name: 'Open 2' }).waitFor();
  // The keyboard stays where the entry was.
  expect(await focused(page).getAttribute('aria-current')).toBe('true');

  // One Tab more than it took to reach the snooze button, which is the dismiss button of the entry
  // that moved up.
  await press('Tab', 'Tab', 'Tab', 'Tab', 'Enter');
  await page.getByText(/^Dismissed “/).waitFor();
  await page.getByRole('tab', { name: 'Open 1' }).waitFor();
  // Back past the two panels and the message's own close button
  await press('Shift+Tab', 'Shift+Tab', 'Shift+Tab', 'Shift+Tab');
  await focused(page).getByText('Undo').waitFor();
  await press('Enter');
  await page.getByText('The entry is back in the Inbox.').waitFor();
  // The snooze and the undone dismissal now have to come out of storage: three entries, one of
  // them still snoozed.
  await world.restart();

  const snoozed = page.getByRole('tab', { name: 'Snoozed 1' });
  // The arrow key moves from the Open tab to its neighbour, Snoozed, and the focus stays among the
  // tabs for the ArrowLeft further down.
  await page.getByRole('tab', { name: /^Open/ }).press('ArrowRight');
  await snoozed.waitFor();
  const [aside] = (await world.call('inbox.list', { view: 'snoozed' })).items;
  // The stored time has no milliseconds, so ".000" is cut from the expected one. That works while
  // the test's clock stands at a whole second; with other milliseconds nothing would be cut.
  expect(aside!.decision!.until).toBe(new Date(Date.now() + 7 * DAY_MS).toISOString().replace('.000', ''));
  await page.getByText('(in 7 days). It comes back sooner if it gets worse.').waitFor();
  // All three get worse, because the test snoozed whatever stood in the second row and doesn't
  // know which finding that was.
  crawl(world, siteUid, [
    { severity: 'high' },
    { ...link, severity: 'high' },
    { ...heading, severity: 'high' },
  ]);
  // The Snoozed tab is still open here, so it has to empty itself on the event that crawl raises.
  await page.getByText('Nothing is snoozed').waitFor();
  await press('ArrowLeft');
  await page.getByText('Back early: it got worse since it was snoozed (it was medium, now high).').waitFor();

  // The first entry is kept and the other two are dismissed through the service. That leaves one
  // for the page, to see where the focus goes when the list runs empty: to the Open tab.
  const [, ...others] = (await world.call('inbox.list')).items;
  for (const { key } of others) await world.call('inbox.dismiss', { key });
  await page.getByRole('tab', { name: 'Open 1' }).waitFor();
  await page.getByRole('button', { name: /^Dismiss:/ }).press('Enter');
  await page.getByText('Nothing needs you right now').waitFor();
  expect(await focused(page).innerText()).toMatch(/^Open/);
});

test('what is refused is said, and what an agent asked is answered', async () => {
  const world = await startWorld({ seeded: true });
  const page = await openInbox(world);
  const alert = page.getByRole('alert');
  const stopped = entry(page, /Site down/);
  // Dismissing is refused with an alert and the entry stays, which is why the same row can be
  // asked for a snooze next.
  await stopped.getByRole('button', { name: /^Dismiss/ }).press('Enter');
  await alert.getByText('“Site down” means data has stopped').waitFor();
  await stopped.getByRole('button', { name: /^Snooze/ }).click();
  await stopped.getByText('Data has stopped: at most 14 days.').waitFor();
  const day = stopped.getByLabel('Snooze until the start of');
  await day.focus();
  // The digits fill the date field as day, month, year: 20, 12, 2026. Its value reads 2026-12-20
  // whatever order is shown.
  await page.keyboard.type('20122026');
  expect(await day.inputValue()).toBe('2026-12-20');
  await page.getByRole('button', { name: 'Collect Results (US$0)', exact: true }).click();
  await alert.getByText('api.dataforseo.com could not be found on the internet').waitFor();
  // After the failure the button is there again under the same name, so the collection can be
  // repeated.
  await page.getByRole('button', { name: 'Collect Results (US$0)', exact: true }).waitFor();

  const question = entry(page, /Agent question/);
  await question.getByRole('button', { name: /^Answer Question/ }).click();
  // The text holds a line break, a slash and a "j" on purpose. Outside a field the slash opens the
  // search and "j" moves down the list, so here they must arrive as plain text.
  await page.keyboard.type('  Belmont\nand /jk Rivervale ');
  // What was written isn't lost by it, nor by a look at something else.
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^Portfolio/ }).click();
  await page.getByRole('heading', { name: 'Portfolio', exact: true }).waitFor();
  await page.getByRole('button', { name: 'Open Tidewell Plumbing' }).click();
  // Going back from the site must also return the focus to the Portfolio, not just show it.
  await page.keyboard.press('Alt+ArrowLeft');
  await focused(page).getByText('Portfolio', { exact: true }).waitFor();
  await page.getByRole('button', { name: /^Inbox/ }).click();
  await question.getByRole('button', { name: /^Answer Question/ }).click();
  expect(await question.getByLabel('Your answer').inputValue()).toContain('and /jk Rivervale');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  // Either state counts, as the Work Order may already have been claimed by the time the message
  // is written.
  await page.getByText(/^Answered\. The Work Order is now (ready|claimed)\.$/).waitFor();
  await question.waitFor({ state: 'detached' });
  expect(await focused(page).getAttribute('aria-current')).toBe('true');
});

test('a double click puts away one entry, though the next has moved under the pointer', async () => {
  const world = await startWorld({ seeded: true });
  const page = await openInbox(world);
  // Counted by the service, so a second dismissal would show even if the page didn't draw it. The
  // seeded world may hold dismissed entries already, hence the comparison with the count before.
  const dismissed = async () => (await world.call('inbox.list', { view: 'dismissed' })).items.length;
  const before = await dismissed();
  // This stands for the first quick win at the moment of use. Once that one is dismissed, the same
  // locator means the entry that took its place.
  const dismiss = entry(page, /Quick win/)
    .first()
    .getByRole('button', { name: /^Dismiss/ });
  await dismiss.scrollIntoViewIfNeeded();
  await dismiss.click();
  await page.getByText(/^Dismissed “/).waitFor();
  await dismiss.hover();
  // A click count of 2 makes the browser treat this as the second half of a double click, now over
  // the next entry's button. It must not dismiss that entry.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.getByRole('tab', { name: `Dismissed ${before + 1}` }).waitFor();
  // Runs a second's worth of the page's timers, so a dismissal that was merely delayed would be
  // counted too.
  await page.clock.runFor(1000);
  expect(await dismissed()).toBe(before + 1);
});

test('of more entries than fit the first are shown, and the way back leads to the one that was left', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  // Two sites with 350 findings each make 700 entries, more than the 500 the page works with.
  for (const slug of ['acme', 'bellwren'])
    crawl(
      world,
      siteIn(workspace, { slug, name: slug }),
      Array.from({ length: 350 }, (_, rule) => ({
        title: `Problem ${rule}`,
        evidence: { rule: `r${rule}` },
      })),
    );
  const page = await openInbox(world);
  await page.getByText('500 matches in the first 500 of 700 entries').waitFor();
  await page.keyboard.press('/');
  // Capitals must match the lower-case site name. Of the numbers 0 to 349, 62 contain a 9 (19 in
  // each full hundred and 5 from 300 on), and not all of them need be among the first 500, so the
  // count is matched by its two digits.
  await page.keyboard.type('ACME 9');
  await page.getByText(/^\d\d matches in the first 500 of 700 entries/).waitFor();
  await page.keyboard.press('Enter');
  for (const _ of [1, 2, 3]) await page.keyboard.press('j');
  const name = await focused(page).getAttribute('aria-label');

  await page.getByRole('button', { name: /^Portfolio/ }).click();
  await page.getByRole('button', { name: /^Inbox/ }).click();
  await page.getByRole('tab', { name: /^Open/ }).press('Alt+ArrowLeft');
  await page.getByRole('heading', { name: 'Portfolio', exact: true }).waitFor();
  await page.getByRole('button', { name: /^Inbox/ }).click();
  // Two visits to the Portfolio lie in between, one left by button and one reached by going back.
  // Reading the attribute also fails if more than one row is marked as current.
  expect(await page.locator('li[aria-current]').getAttribute('aria-label')).toBe(name);
  expect(await page.getByLabel('Search inbox').inputValue()).toBe('ACME 9');
  // A target that names a part of the Inbox clears the search. The next event changes just that
  // part of the address, and the focus must still move to the region itself.
  world.service.context.events.raise({ type: 'open', target: '#/inbox?focus=digest' });
  await page.getByRole('button', { name: 'Daily briefing', expanded: true }).waitFor();
  expect(await page.getByLabel('Search inbox').inputValue()).toBe('');
  world.service.context.events.raise({ type: 'open', target: '#/inbox?focus=opportunity-inbox' });
  await focused(page)
    .and(page.getByRole('region', { name: 'Opportunity review' }))
    .waitFor();
});

test('the page under review is pinned across restarts, but not when the site has 20 watches', async () => {
  const world = await startWorld({ seeded: true });
  const { site_uid: siteUid } = getSiteBySlug(
    world.service.context.stores.workspace,
    'bellwren-early-learning',
  )!;
  // Fills the site up to 20 watches, so pinning a page would be the twenty-first and is refused
  // with that number. Removing one below makes room.
  for (let count = 0; count < 20; count++)
    await world.call('site.watchSave', { siteUid, kind: 'query', value: `query ${count}` });
  const page = await openInbox(world);
  await page.getByRole('button', { name: 'Review opportunities' }).click();
  const review = page.getByRole('region', { name: 'Opportunity review' });
  await review.getByRole('button', { name: /^Bellwren/ }).click();
  await review.getByRole('button', { name: 'Watch this page' }).click();
  await review.getByRole('alert').getByText(/20/).waitFor();

  await world.call('site.watchRemove', { siteUid, kind: 'query', value: 'query 0' });
  await review.getByRole('button', { name: 'Watch this page' }).click();
  await review.getByRole('button', { name: 'Stop watching' }).waitFor();
  await world.restart();
  // Asked of the service after the restart, so the pin has to have been stored. It is kept as a
  // path, beginning with a slash.
  expect((await world.call('site.watches', { siteUid })).pinnedPath).toMatch(/^\//);
});

test('a job that waits, and the audit of a prospect that failed, are where the Inbox leads to', async () => {
  const pause = async () => {
    throw new JobPause('daily_quota', new Date(Date.now() + DAY_MS), 'The limit is used up.');
  };
  const fail = async () => {
    throw new Error('The disk is full.');
  };
  const jobKinds = jobTable({ gsc_backfill: pause, prospect_audit: fail });
  const world = await startWorld({ dueTasks: [], jobKinds });
  const { jobs } = world.service.context;
  const { site } = await world.call('sites.create', {
    ...{ slug: 'acme', name: 'Acme', domain: 'acme.example', url: '' },
    clientGroup: 'prospect',
    gscProperty: 'sc-domain:acme.example',
  });
  const siteUid = site.site_uid;
  for (const kind of ['gsc_backfill', 'prospect_audit'] as const) {
    const { job } = jobs.start(kind, { payload: {} as never, actor: 'owner', siteUid });
    // Each job has to reach its end before the page opens, or the Inbox could still lack the entry
    // that is looked for.
    await jobs.wait(job.id, LONGEST_MS);
  }
  const page = await openInbox(world);
  await page.getByRole('button', { name: 'Review Job: Search Console backfill is waiting' }).click();
  // The row itself must have the focus, which shows that the link leads to this job and not merely
  // to the list.
  await page.locator('tr:focus').getByText('Paused', { exact: true }).waitFor();
  await page.getByRole('button', { name: /^Inbox/ }).click();
  await page.getByRole('button', { name: 'Review Job: Prospect audit did not finish' }).click();
  await page.locator('tr:focus').getByRole('button', { name: 'Acme', exact: true }).waitFor();
});
