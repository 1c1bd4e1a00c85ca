/*
 * Follows one inbox entry about pages that ask search engines to leave them out, while the pages
 * open up one by one. A crawl creates the entry, and a live check may take off just the page it
 * looked at, and only if that page itself was seen open. Each step builds on the entry that the
 * step before left behind.
 */
import { expect, test } from 'vitest';
import { listCrawlFindings, upsertCrawlFinding } from '#engine/storage/workspace/crawl-findings.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

const HOST = 'shop.example';
const HIDDEN = '<meta name="robots" content="noindex">';
const TEXT = `<p>${'We mend roofs and gutters all over town. '.repeat(5)}</p>`;
/**
 * The tag comes into the page only when the script runs, so the head as served holds no such tag.
 */
const SCRIPT = `<script>document.head.insertAdjacentHTML('beforeend', '${HIDDEN}')</script>`;

test('a page that a live check sees open to searches again is no longer told as hidden, and no other', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const hidden = ['/roofs', '/gutters', '/scripted', '/tiles'];
  const html = (head: string) => `${head}${TEXT}`;
  // Functions rather than finished answers, because the body of a Response can be read only once.
  const pages: Record<string, () => Response | string> = {
    '/': () => html(hidden.map((path) => `<a href="${path}">See</a>`).join('')),
    '/roofs': () => html(HIDDEN),
    '/gutters': () =>
      new Response(html(''), { headers: { 'content-type': 'text/html', 'x-robots-tag': 'noindex' } }),
    '/scripted': () => html(SCRIPT),
    '/tiles': () => html(HIDDEN),
  };
  world.internet.host(HOST, ({ url }) => {
    // Drops a slash at the end but keeps the root: '/roofs/' finds '/roofs', and '/' stays as it
    // is.
    const answer =
      pages[new URL(url).pathname.replace(/(?<=.)\/$/, '')]?.() ?? new Response('', { status: 404 });
    return typeof answer === 'string'
      ? new Response(answer, { headers: { 'content-type': 'text/html' } })
      : answer;
  });
  const siteUid = searchedSite(
    world.service.context.stores,
    'shop',
    {
      ...{ last: '2026-12-04', count: 400 },
      day: () => ({ pages: Object.fromEntries(hidden.map((path) => [path, 1])) }),
    },
    { url: `https://${HOST}` },
  );
  // Gives the title and the paths of the open entry, or undefined if there is none.
  const told = async () => {
    const { items } = await world.call('inbox.list', { view: 'open' });
    const entry = items.find(({ group }) => group?.rule === 'noindex');
    return entry && [entry.title, ...entry.group!.pages.map(({ url }) => new URL(url).pathname)];
  };
  const look = async (url: string) => {
    await world.call('canary.verify', { siteUid, url, scheduleUrlInspection72h: false });
    return told();
  };
  const TITLE = 'The page asks search engines to leave it out';
  const all = [`${TITLE} (4 pages)`, '/gutters', '/roofs', '/scripted', '/tiles'];

  await world.call('crawl.run', { siteUid, async: false });
  // The page is still hidden, so a look at it changes nothing.
  expect(await look('/roofs')).toEqual(all);
  // What comes in place of a page says nothing of it.
  for (const inItsPlace of [
    () => new Response(html(''), { status: 503 }),
    () => Response.redirect(`https://${HOST}/`),
  ]) {
    // Neither an error nor a redirect to the start page shows that /roofs is open, so it has to
    // stay in the entry.
    pages['/roofs'] = inItsPlace;
    expect(await look('/roofs')).toEqual(all);
  }

  // From here on the pages are open, except for the one whose script adds the tag.
  for (const path of hidden) pages[path] = () => html('');
  pages['/scripted'] = () => html(SCRIPT);
  // The page stays listed because of its script. The others stay too, though they are open by now,
  // since nobody has looked at them.
  expect(await look('/scripted')).toEqual(all);
  // The slash and the campaign mark don't make it another page: the finding for /roofs is the one
  // that goes.
  expect(await look('/roofs/?utm_source=mail')).toEqual([
    `${TITLE} (3 pages)`,
    ...['/gutters', '/scripted', '/tiles'],
  ]);
  // This page was hidden by a header instead of a tag, and its absence clears the finding just the
  // same.
  expect(await look('/gutters')).toEqual([`${TITLE} (2 pages)`, '/scripted', '/tiles']);

  // Of one that an earlier version stored, nobody knows whether scripts ask for it.
  const tiles = listCrawlFindings(workspace, siteUid).find(({ page_url }) => page_url.endsWith('/tiles'))!;
  const { id, title, detail, severity, page_url: pageUrl } = tiles;
  // Stored under the same id, with evidence that says nothing about scripts.
  upsertCrawlFinding(workspace, {
    ...{ id, siteUid, findingKind: 'crawl', title, detail, severity, pageUrl },
    evidence: { rule: 'noindex', where: 'page', says: 'noindex' },
  });
  // The live page is open, yet the finding stays, as the stored evidence leaves open whether a
  // script asks for it.
  expect(await look('/tiles')).toEqual([`${TITLE} (2 pages)`, '/scripted', '/tiles']);

  // A new crawl settles what the live check could not: /tiles goes, and the title of a single page
  // carries no count.
  await world.call('crawl.run', { siteUid, async: false });
  expect(await told()).toEqual([TITLE, '/scripted']);
  // A finding that was cleared must come back when the page is hidden again.
  pages['/roofs'] = () => html(HIDDEN);
  await world.call('crawl.run', { siteUid, async: false });
  expect(await told()).toEqual([`${TITLE} (2 pages)`, '/roofs', '/scripted']);
});
