/*
 * Checks which claims in a text are excused because the page already makes them. `crawledSite`
 * serves pages that a test can change, crawls them, and returns `doubts`, which creates, claims
 * and submits an order and gives its reasons. What matters is the order of events: a crawl counts
 * only if it came before the order, and the page must still say now what was read then.
 */
import { expect, test } from 'vitest';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import { agentIn } from '#test/support/agent-in.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const HOST = 'smiles.com.au';
const FEES = `<title>Fees from $75 | Dentist in Palmyra | Smiles</title>
<meta name="description" content="Check-ups from $75. Call (08) 9335 1234.">
<h1>Fees</h1>
<ul><li>Check-up: $75</li><li>Clean: $115</li><li>Whitening: $380</li></ul>
<p>Serving Fremantle. Call <a href="tel:0893351234">(08) 9335 1234</a>.</p>`;
/** As an agent hands it in. */
const TEXT = `Title: Fees from $75 | Dentist in Palmyra | Smiles
Meta description: Check-ups from $75. Call (08) 9335 1234.

# Fees

- Check-up: $75
- Clean: $115
- Whitening: $380

Serving Fremantle. Call [(08) 9335 1234](tel:0893351234).`;

/** A crawled site without a code folder. Its pages can be changed, and texts handed in for them. */
async function crawledSite() {
  const world = await startWorld({ dueTasks: [] });
  const pages: Record<string, string> = { '/': '<h1>Smiles</h1><a href="/fees">Fees</a>', '/fees': FEES };
  world.internet.host(HOST, ({ url }) => {
    const page = pages[new URL(url).pathname];
    // The page is chosen by its path alone, so `/fees?NEW` serves the fees too, with the whole
    // address in the canonical link.
    return new Response(`<link rel="canonical" href="${url}">${page}`, {
      status: page === undefined ? 404 : 200,
      headers: { 'content-type': 'text/html; charset=utf-8' },
    });
  });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { url: `https://${HOST}`, name: 'Smiles' });
  const crawl = async () => {
    await world.call('crawl.run', { siteUid, async: false });
    // `lastRead` takes only crawls observed strictly before the order was made. Without this step,
    // both could fall on the same moment and the crawl wouldn't count.
    await world.clock.advance(1000);
  };
  await crawl();
  const agent = agentIn(world, 'Ada');
  const doubts = async (summary: string, targetUrls: string[], meanwhile = async () => {}) => {
    const order = { siteUid, kind: 'page_refresh', title: 'Fees', targetUrls } as const;
    const { id } = (await world.call('workOrders.create', order)).workOrder;
    await agent.call('workOrders.claim', { id, action: 'claim' });
    // What happens here comes after the order was made but before its work is checked.
    await meanwhile();
    const { submission } = await agent.call('workOrders.submit', { id, async: false, summary });
    return submission.needsInputReasons;
  };
  return { workspace, siteUid, pages, crawl, doubts };
}

test('a text for a page is asked for what it changes, and for what the owner has corrected since', async () => {
  const { workspace, siteUid, doubts } = await crawledSite();
  // Only the clean differs from the live page. The $75 and $380 stand there already and raise no
  // question.
  const raised = TEXT.replace('Clean: $115', 'Clean: $125');
  const ofRaised = [expect.stringContaining('“Clean: $125”')];
  for (const target of ['/fees', '/fees/?utm_source=news#top', `http://www.${HOST}/fees`])
    expect(await doubts(raised, [target])).toEqual(ofRaised);
  // One target that carries the prices is enough, beside one without them and one that no crawl
  // has read.
  expect(await doubts(raised, ['/', '/new', '/fees'])).toEqual(ofRaised);
  upsertVerifiedFact(workspace, {
    ...{ siteUid, factKey: 'prices', value: 'Whitening: $420', sourceKind: 'owner_confirmed' },
  });
  // The text repeats the live page word for word, yet the owner's $420 outweighs the $380 that
  // stands there.
  expect(await doubts(TEXT, ['/fees'])).toEqual([
    'The price “$380” contradicts your verified fact “prices”. The verified fact says “Whitening: $420”.',
    // The first orders still ask for the clean under this key.
    expect.stringMatching(/^Another Work Order asks for the fact “prices” too\./),
  ]);
});

test('nothing excuses a claim that no crawl read before the order, wherever it stands', async () => {
  const { pages, crawl, doubts } = await crawledSite();
  // None of these places shows the words to a reader as text of the page, so they back nothing.
  const hidden = [
    '<!-- NEW -->',
    '<img alt="NEW">',
    '<template>NEW</template>',
    '<b$NEW></b$NEW>',
    '<meta name="description" content="NEW">',
  ];
  // In the second case a crawl does read the claim, but only after the order was made.
  const cases: [live: string, target: string, meanwhile?: () => Promise<void>][] = [
    [`${FEES}<p>NEW</p>`, '/fees'],
    [`${FEES}<p>NEW</p>`, '/fees', crawl],
    [FEES + hidden.join(''), '/fees'],
    [FEES.replace('</title>', ' | NEW</title>'), '/fees'],
    // It repeats its address in a link.
    [FEES, '/fees?NEW'],
  ];
  for (const [live, target, meanwhile] of cases) {
    // The claim is written without a space so that it also fits into a tag name and an address.
    const put = (text: string) => text.replaceAll('NEW', 'Mouthguard:-$99');
    pages['/fees'] = put(live);
    const reasons = await doubts(`${TEXT}\n\n- Mouthguard: $99`, [put(target)], meanwhile);
    expect(reasons).toContainEqual(expect.stringContaining('Mouthguard: $99'));
    // The next case needs a last crawl that knows the page without the claim.
    pages['/fees'] = FEES;
    await crawl();
  }
});
