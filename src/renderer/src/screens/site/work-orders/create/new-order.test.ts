/*
 * Pins how a written order becomes the input of the create call: which addresses are read out of
 * its text, when nothing is sent, and which empty fields are left out.
 */
import { expect, test } from 'vitest';
import { EMPTY_ORDER, type NewOrder, newOrderInput, orderFromDraft } from './new-order.ts';

/**
 * The comma belongs to this address. It stays whole only while targets still equals
 * proposedTarget; once the text is edited, commas part it again.
 */
const PROPOSED = orderFromDraft({
  kind: 'local_suburb',
  title: 'Highton',
  targetUrl: 'https://tidewell.example/highton,3216',
  rationale: '',
});

test.each<[Partial<NewOrder>, string[] | undefined]>([
  [{ targets: '/hot-water/, /drains/\r\n  /gas/ ' }, ['/hot-water/', '/drains/', '/gas/']],
  [{ targets: ' ,\n,' }, undefined],
  [{ title: '  ', targets: '/gas/' }, undefined],
  [PROPOSED, ['https://tidewell.example/highton,3216']],
  [{ ...PROPOSED, targets: '/highton, /belmont' }, ['/highton', '/belmont']],
])('the addresses of %j', (order, targetUrls) => {
  // The row is spread last, so its blank title replaces 'Fees'; newOrderInput then answers null,
  // which the ?. turns into undefined.
  expect(newOrderInput('s', { ...EMPTY_ORDER, title: 'Fees', ...order })?.targetUrls).toEqual(targetUrls);
});

test('what was left empty is not sent', () => {
  const order = { ...EMPTY_ORDER, title: ' Fees ', targets: '/', playbookSlug: ' ', paths: ',\n' };
  expect(newOrderInput('s', order)).toEqual({
    siteUid: 's',
    kind: 'page_refresh',
    title: 'Fees',
    targetUrls: ['/'],
    forceOverrideFreeze: false,
    status: 'ready',
  });
});
