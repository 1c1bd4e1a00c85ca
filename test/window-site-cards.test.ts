/*
 * Works two cards of a site's timeline, the notes and the page changes, by click and key as an
 * owner would. Each test starts a seeded world of its own, looks up the site's id in the workspace
 * store and sends the window to the timeline through the location's hash. After a step the tests
 * wait for what the screen says, and the notes are also read back from the service.
 */
import { expect, test } from 'vitest';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { getSiteBySlug } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { startWorld } from './world/world.ts';

test('notes are written, changed and deleted, and a changed page becomes the draft of a release', async () => {
  const world = await startWorld({ seeded: true });
  const { site_uid: siteUid } = getSiteBySlug(world.service.context.stores.workspace, 'tidewell-plumbing')!;
  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/timeline'`);
  const { keyboard } = page;

  const notes = page.getByRole('region', { name: 'Timeline notes' });
  // Asks the service, not the screen, and keeps only notes that carry this site's id, so that
  // others in the answer can't decide a check.
  const ownNotes = async () => {
    const { annotations } = await world.call('annotations.list', { siteUid });
    return annotations.filter((note) => note.siteUid === siteUid).map(({ text }) => text);
  };
  await notes.getByRole('button', { name: 'Add note' }).click();
  // Nothing clicks into the field, so opening the form has to put the keyboard there. The empty
  // note is refused, and the same form takes the text typed next.
  await keyboard.press('Enter');
  await notes.getByText('A note needs some text.').waitFor();
  await keyboard.type('  Phones down for a day ');
  await keyboard.press('Enter');
  await notes.getByText('Note added.').waitFor();
  // On an array toContain looks for an equal element, so this also proves that the spaces around
  // the typed text were cut.
  expect(await ownNotes()).toContain('Phones down for a day');
  // What had the keyboard is gone: it goes on from the button.
  expect(await page.locator(':focus').innerText()).toBe('Add note');
  const entry = notes.getByRole('listitem').filter({ hasText: 'Phones down' });
  await entry.getByRole('button', { name: 'Edit' }).click();
  await keyboard.type('!');
  await keyboard.press('Enter');
  await notes.getByText('Note updated.').waitFor();
  await entry.getByRole('button', { name: /Delete the note from/ }).click();
  await page.getByRole('button', { name: 'Delete note' }).click();
  await notes.getByText('Note deleted.').waitFor();
  // Joined into one string, because on the array toContain would look for a note that is exactly
  // "Phones down" and would pass with the edited one still there.
  expect((await ownNotes()).join()).not.toContain('Phones down');

  const changes = page.getByRole('region', { name: 'Page changes' });
  await changes.getByRole('combobox').selectOption('No release logged');
  await changes.getByRole('button', { name: /Home page/ }).click();
  await changes.getByRole('button', { name: 'Draft release' }).click();
  const form = page.getByRole('form', { name: 'Log a release' });
  expect(await form.getByLabel('Release Label').inputValue()).toBe('Updated /');
  expect(await page.locator(':focus').getAttribute('type')).toBe('date');
  await changes.getByRole('button', { name: 'Go to open draft' }).waitFor();
  await changes.getByRole('combobox').selectOption('All changes');
  await changes.getByRole('button', { name: /hot-water/ }).click();
  await changes.getByRole('button', { name: 'View release' }).click();
  expect(await page.locator(':focus').innerText()).toContain('Hot water prices');

  // What stands above the card comes in later than the card itself.
  await page.evaluate(`location.hash = '#/inbox'`);
  await page.evaluate(`location.hash = '#/site/${siteUid}/timeline?focus=page-changes'`);
  // Gives undefined while the card isn't there, which fails the comparison, so the poll asks again
  // until the card stands near the top.
  const top = () =>
    page.evaluate(`document.querySelector('[data-focus=page-changes]')?.getBoundingClientRect().top`);
  await expect.poll(top).toBeLessThan(100);
});

test('pages whose menus lead to a new one are settled by one release, which is drafted for that', async () => {
  const world = await startWorld({ seeded: true });
  const { workspace } = world.service.context.stores;
  const { site_uid: siteUid, url } = getSiteBySlug(workspace, 'tidewell-plumbing')!;
  const today = isoUtcNow().slice(0, 10);
  for (const path of ['/team', '/reviews']) {
    // Records the page as it was on an earlier day. Hash and word count are the same both times,
    // so the links are what differs: 8 days ago just /, a day ago /heat-pumps as well.
    const seen = (daysAgo: number, internalLinks: string[]) =>
      recordPageContentHash(workspace, {
        siteUid,
        pageUrl: new URL(path, url).href,
        observedAt: `${addDays(today, -daysAgo)}T02:00:00Z`,
        httpStatus: 200,
        rawHtmlSha256: 'a',
        wordCount: 100,
        internalLinks,
      });
    seen(8, ['/']);
    seen(1, ['/', '/heat-pumps']);
  }
  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/timeline'`);
  const changes = page.getByRole('region', { name: 'Page changes' });
  await changes.getByRole('combobox').selectOption('No release logged');
  await changes.getByRole('button', { name: /team/ }).click();
  await changes.getByRole('button', { name: 'Draft release' }).click();
  const form = page.getByRole('form', { name: 'Log a release' });
  expect(await form.getByLabel('Release Label').inputValue()).toBe('Updated /heat-pumps');
  // Four days ago lies between the two sightings, 8 days and 1 day ago, so one release can account
  // for the change on both pages.
  await form.getByLabel('Release Date').fill(addDays(today, -4));
  await form.getByRole('button', { name: 'Save Release' }).click();
  await changes.getByRole('button', { name: /team/ }).waitFor({ state: 'detached' });
  // count() doesn't wait, so the line above has to see /team go first. /reviews must leave with
  // it, though nobody chose it.
  expect(await changes.getByRole('button', { name: /reviews/ }).count()).toBe(0);
});
