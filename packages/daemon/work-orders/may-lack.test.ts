import { expect, test } from 'vitest';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { usualChecks } from './add-work-order.ts';
import { askedFor } from './may-lack.ts';

const DATA = '<script type="application/ld+json">{"@type": "Plumber"}</script>';
const H1 = '<h1>Prices</h1>';
const BARE = `<p>${'We mend taps and drains all over town. '.repeat(5)}</p>`;
const WHOLE = `<link rel="canonical" href="/prices">${DATA}<nav></nav>${H1}${BARE}<form></form>`;
const NOTICE = '<title>Account Suspended</title><h1>This account has been suspended</h1>';
const GONE = new Response('', { status: 404 });

async function siteWithPages() {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(world.service.context.stores.workspace, { url: 'https://tidewell.example/' });
  let page: string | Response = BARE;
  const answer = ({ url }: Request) => {
    if (typeof page !== 'string') return page.clone();
    return new Response(url.endsWith('/robots.txt') ? '' : page, {
      headers: { 'content-type': 'text/html' },
    });
  };
  for (const host of ['tidewell.example', 'staging.tidewell.example']) world.internet.host(host, answer);
  const order = async (title: string, more = {}) => {
    const { workOrder } = await world.call('workOrders.create', {
      ...{ siteUid, kind: 'page_refresh', title, targetUrls: ['/prices'], ...more },
    });
    return workOrder.id;
  };
  const verify = async (workOrderId?: string) => {
    const look = { siteUid, url: '/prices', scheduleUrlInspection72h: false };
    const { checks } = await world.call('canary.verify', { ...look, ...(workOrderId && { workOrderId }) });
    return checks;
  };
  return {
    world,
    order,
    show(now: string | Response) {
      page = now;
    },
    handIn: (id: string, more = {}) =>
      world.call('workOrders.submit', { id, summary: 'Wrote the text.', async: false, ...more }),
    verify,
    async failed(workOrderId?: string) {
      return (await verify(workOrderId)).flatMap(({ name, passed }) => (passed ? [] : name));
    },
  };
}

test('a page has to keep what it had, to get what its order asks for, and to be sound', async () => {
  const { order, show, handIn, failed } = await siteWithPages();
  const PRICE = 'Put the price up, and leave the h1 and the schema alone';
  for (const [what, before, title, after, expected] of [
    ['a bare page', BARE, PRICE, BARE, []],
    ['one that scripts fill', '<div id="root">', PRICE, '<div id="root">', []],
    ['lost data', WHOLE, PRICE, WHOLE.replace(DATA, ''), ['jsonLdValid']],
    ['a lost heading', WHOLE, PRICE, WHOLE.replace(H1, ''), ['h1Present']],
    [
      'all of it lost',
      WHOLE,
      PRICE,
      '',
      ['h1Present', 'navPresent', 'ctaPresent', 'rawHtmlTextOk', 'canonicalValid', 'jsonLdValid'],
    ],
    ['data that can’t be read', BARE, PRICE, BARE + DATA.replace('}', ''), ['jsonLdValid']],
    [
      'another site’s address',
      BARE,
      PRICE,
      `<link rel="canonical" href="//old.example">${BARE}`,
      ['canonicalValid'],
    ],
    ['data that was asked for', BARE, 'Add FAQ schema', BARE, ['jsonLdValid']],
    ['data that came', BARE, 'Add FAQ schema', BARE + DATA, []],
    ['data that was to go', WHOLE, 'Remove the FAQ schema', WHOLE.replace(DATA, ''), []],
    [
      'data that was to go from a text',
      WHOLE,
      'Keep the text and remove the schema',
      WHOLE.replace(DATA, ''),
      [],
    ],
    [
      'data that was to stay where a price went',
      WHOLE,
      'Remove the old price, and leave the schema alone',
      WHOLE.replace(DATA, ''),
      ['jsonLdValid'],
    ],
    ['a heading that was asked for', BARE, 'Give the page a main heading', BARE, ['h1Present']],
    ['a new page', GONE, PRICE, H1 + BARE, []],
    ['a new page without a heading', GONE, PRICE, BARE, ['h1Present']],
    ['a site that was silent', Response.error(), PRICE, BARE, []],
    ['a site that had trouble', new Response(H1, { status: 500 }), PRICE, BARE, []],
    ['a site that was suspended', NOTICE, PRICE, BARE, []],
    ['one that is now', BARE, PRICE, NOTICE + BARE, ['fetch']],
  ] as const) {
    show(before);
    const id = await order(title);
    await handIn(id);
    show(after);
    expect.soft(await failed(id), what).toEqual(expected);
  }
  show(WHOLE);
  const removing = await order('New FAQ', { briefMd: 'Remove the old schema.' });
  await handIn(removing);
  show(WHOLE.replace(DATA, ''));
  expect(await failed(removing)).toEqual([]);
  show(BARE);
  expect(await failed()).toEqual(['h1Present']);
});

test('a file may go on failing as it did before the release, unless its order was to mend it', async () => {
  const { world, order, handIn, verify } = await siteWithPages();
  let version = 0;
  let dead: Record<string, number> = {};
  world.internet.host('tidewell.example', ({ url }) => {
    const { pathname, search } = new URL(url);
    const status = dead[pathname] ?? dead[pathname + search];
    if (status) return new Response('', { status });
    version += 1;
    const html = `${WHOLE}<link rel="stylesheet" href="/site.css?v=${version}"><img src="/logo.png">
<img src="/resize?file=van.png"><img src="/resize?file=team.png">`;
    return new Response(pathname === '/prices' ? html : '', { headers: { 'content-type': 'text/html' } });
  });
  const logo = { '/logo.png': 404 };
  const css = { '/site.css': 404 };
  for (const [title, briefMd, before, after, expected] of [
    ['New price', '', logo, logo, '1 of 4 failed: 1 as before'],
    ['New price', '', css, css, '1 of 4 failed: 1 as before'],
    ['New price', '', logo, { ...logo, ...css }, '2 of 4 failed: /site.css (HTTP 404), 1 as before'],
    ['New price', '', { '/site.css': 503 }, css, '1 of 4 failed: /site.css (HTTP 404)'],
    [
      'New price',
      '',
      { '/resize?file=van.png': 404 },
      { '/resize?file=team.png': 404 },
      '1 of 4 failed: /resize (HTTP 404)',
    ],
    ['Fix the broken logo', '', logo, logo, '1 of 4 failed: /logo.png (HTTP 404)'],
    ['Fix the broken logo', '', css, css, '1 of 4 failed: 1 as before'],
    ['New price', 'Bring `logo.png` back, too.', logo, logo, '1 of 4 failed: /logo.png (HTTP 404)'],
    ['New photos', '', logo, logo, '1 of 4 failed: 1 as before'],
  ] as const) {
    dead = before;
    const id = await order(title, { briefMd });
    await handIn(id);
    dead = after;
    const { passed, detail } = (await verify(id)).find(({ name }) => name === 'deadAssetsOk')!;
    expect.soft([detail, passed], title).toEqual([expected, !expected.includes('HTTP')]);
  }

  dead = { ...logo, ...css };
  for (const [title, briefMd, check, expected] of [
    ['Gallery is half empty', 'Photos do not load.', '', ['/logo.png']],
    ['Header looks wrong', '', 'The logo is back', ['/logo.png']],
    ['Logo keeps going missing', '', '', ['/logo.png']],
    ['Keep the text, fix the photos', '', '', ['/logo.png']],
    ['Site is a mess', 'Keep the photos. No colours, all plain text', '', ['/site.css']],
    ['Some page assets failed to load', '', '', ['/site.css', '/logo.png']],
    ['Form doesn’t send', 'Photos are fine.', 'The page keeps its logo, which is not to change', []],
    ['Page is slow', 'Images aren’t compressed. Dont touch the styles', '', []],
    ['Images have no alt text', 'Two do not even have a name.', 'No photo is missing its alt text', []],
    ['Google has not indexed /photos/gallery', 'It gives no reason.', '', []],
    ['Fix the title of /photos/', 'Broken link under the logo.', 'No images or styles are missing', []],
    ['Fix the hairstyle prices', 'Missing image dimensions.', '', []],
    ['Menu icon isn’t centred', 'The number beside the logo does not lead anywhere.', '', []],
  ] as const) {
    const more = { kind: 'technical_repair', briefMd, acceptanceChecks: check ? [check] : undefined };
    const id = await order(title, more);
    await handIn(id);
    const { detail } = (await verify(id)).find(({ name }) => name === 'deadAssetsOk')!;
    expect.soft(detail.match(/\/\w+\.\w+/g) ?? [], title).toEqual(expected);
  }
});

test('the look before the release asks no other host for any file', async () => {
  const { world, order, handIn, failed } = await siteWithPages();
  const { internet } = world;
  internet.host('other.example', () => new Response(''));
  const leads: Record<string, string> = {
    '/away.png': 'https://other.example/?told',
    // Many hosts have one page for all that is missing, and old pages lead where the present one is.
    ...{ '/logo.png': '/none', '/van.png': '/none', '/taps': '/prices/', '/prices': '/prices/' },
  };
  internet.host('tidewell.example', ({ url }) => {
    const { pathname } = new URL(url);
    if (pathname in leads) return Response.redirect(new URL(leads[pathname]!, url));
    const files = ['/logo.png', '/van.png', '/away.png', '//other.example/?told'];
    return new Response(BARE + files.map((file) => `<img src="${file}">`).join(''), {
      status: pathname === '/none' ? 404 : 200,
      headers: { 'content-type': 'text/html' },
    });
  });
  const id = await order('Put all prices up', { targetUrls: ['/taps', '/prices'] });
  await handIn(id);
  const asked = internet.asked.map(({ url }) => url.replace('https://tidewell.example', ''));
  expect([...new Set(asked.filter((url) => url.endsWith('.png')))].sort()).toEqual([
    '/away.png',
    '/logo.png',
    '/van.png',
  ]);
  expect(asked.filter((url) => url.includes('other.example'))).toEqual([]);
  expect(await failed(id)).toEqual([]);
});

test('the first look at a page counts, however often its work is handed in, and previews are held to it', async () => {
  const { world, order, show, handIn, failed } = await siteWithPages();
  show(WHOLE);
  const id = await order('Put the price up');
  const doubtful = { summary: 'Taps from $95.', canaryUrl: 'https://staging.tidewell.example/prices' };
  expect((await handIn(id, doubtful)).submission.needsInputReasons).toHaveLength(1);
  show(WHOLE.replace(H1, ''));
  const { submission } = await handIn(id, doubtful);
  expect(submission.needsInputReasons).toContain('Preview: Main heading missing.');
  await handIn(id, { skipCanary: true });
  expect(await failed(id)).toEqual(['h1Present']);
  // Earlier versions kept nothing of the pages.
  world.service.context.stores.control.db.exec(
    `UPDATE work_order_submissions SET result_json = json_remove(result_json, '$.before')`,
  );
  expect(await failed(id)).toEqual([]);

  show(Response.error());
  world.internet.asked.length = 0;
  await handIn(await order('Put all prices up', { targetUrls: ['/taps', '/drains', '/gas'] }));
  expect(new Set(world.internet.asked.map(({ url }) => new URL(url).pathname))).toEqual(new Set(['/taps']));
});

test('two redirects to a page are too many, unless it took them before', async () => {
  const { world, order, handIn, failed } = await siteWithPages();
  const near = await order('Put the price up');
  await handIn(near);
  world.internet.host('tidewell.example', ({ url }) => Response.redirect(url.replace('//', '//www.')));
  world.internet.host('www.tidewell.example', ({ url }) => {
    if (url.endsWith('/prices')) return Response.redirect(`${url}/`);
    return new Response(url.endsWith('/') ? BARE : '', { headers: { 'content-type': 'text/html' } });
  });
  const far = await order('Put it up again');
  await handIn(far);
  expect([await failed(near), await failed(far)]).toEqual([['redirectHopsOk'], []]);
});

test('data is asked of agents only where the order is about it, also in orders of earlier versions', async () => {
  const { world, order } = await siteWithPages();
  const earlier = 'Every target page has one main heading, a canonical address and valid structured data.';
  const read = async (title: string, acceptanceChecks?: string[], more = {}) => {
    const id = await order(title, { ...(acceptanceChecks && { acceptanceChecks }), ...more });
    const { canarySpec, acceptanceChecks: told } = (await world.call('workOrders.get', { id })).package;
    return [canarySpec.requireJsonLd, ...told];
  };
  const [isAsked, , keeps] = await read('Put the price up');
  expect([isAsked, keeps]).toEqual([false, expect.stringContaining('that it had')]);
  expect(await read('Put the price up', [earlier])).toEqual([false, keeps]);
  expect(await read('Put the price up', ['The schema is valid'])).toEqual([false, 'The schema is valid']);
  expect((await read('Add FAQ schema'))[0]).toBe(true);
  const page = { kind: 'new_content' };
  expect((await read('Gutters', undefined, page))[0]).toBe(false);
  expect((await read('Gutters', undefined, { ...page, briefMd: 'Add FAQ schema.' }))[0]).toBe(true);
});

test.each([
  ['Give the page an H1', ['h1Present']],
  ['The page has no heading', ['h1Present']],
  ['The offers page needs a heading', ['h1Present']],
  ['Put a big headline at the top of the barn page', ['h1Present']],
  ['Change the heading on the page to "Spring sale"', []],
  ['On the menu page, add a heading for the prices', []],
  ['Add a heading for the Sunday prices', []],
  ['Add a section with a heading and two photos', []],
  ['Much of the page is there only once scripts have run', ['rawHtmlTextOk']],
  ['Set the canonical address, and add LocalBusiness schema', ['canonicalValid', 'jsonLdValid']],
  ['Don’t forget the structured data', ['jsonLdValid']],
  ['Add LocalBusiness markup, so that Google knows our hours', ['jsonLdValid']],
  ['Say that we put no markup on parts', []],
  ['Change the price. Don’t touch the h1, the canonical link or the schema.', []],
  ['Keep the page short, and add JSON-LD', ['jsonLdValid']],
  ['Take out the old schema', []],
  ['Put the price up, and preserve the schema', []],
  ['Refresh "schema therapy geelong" landing page', []],
  ['Take the old price out, and remove it from the schema', ['jsonLdValid']],
  ['Write an intro, with no changes to schema or scripts', []],
  ['Fix the call tracking script', []],
])('%s: what that asks for', (title, expected) => {
  const order = { title, brief_md: 'H1, canonical and schema are unchanged.' } as WorkOrderRow;
  expect(askedFor(order)).toEqual(expected);
});

test.each([
  ['Valid structured data.', ['jsonLdValid']],
  ['Keep the heading short, and add FAQ schema', ['jsonLdValid']],
  ['The home page keeps its schema', []],
  ['Keep existing schema', []],
  ['No schema needed, the plugin adds it', []],
  ['It needs no canonical and no schema', []],
  ['Don’t add any structured data', []],
  ['Structured data isn’t needed. Yoast sets the canonical by itself.', []],
  ['Add FAQ schema, and do not touch the menu.', ['jsonLdValid']],
  ['The schema passes the test without any errors.', ['jsonLdValid']],
  // What is usual also holds for pages that had no heading before.
  [usualChecks('local_service')[1]!, []],
])('%s: what that asks for of a new page', (text, expected) => {
  const order = { kind: 'local_service', title: 'Gutters', brief_md: '' } as WorkOrderRow;
  expect(askedFor({ ...order, acceptance_checks_json: JSON.stringify([text]) })).toEqual(expected);
});
