/*
 * Tests the order in which reviews are ranked and where the next step of each one leads. The
 * helpers review and changed build partial objects, so that a case names only the fields that
 * matter to it.
 */
import { expect, test } from 'vitest';
import type { OpportunityReview, ReviewWindow } from '#shared/inbox/opportunity-review.ts';
import { destination } from './destination.ts';
import { compareOpportunityReviews } from './review-order.ts';

/**
 * The defaults tie, so only the fields a case sets can decide the order. Fields left out are
 * undefined rather than null, which the cast hides. Tests of destination must therefore pass
 * workOrderId, since it is compared with null and undefined would count as a work order.
 */
function review(part: Partial<OpportunityReview>): OpportunityReview {
  return {
    state: 'watch',
    confidence: 'limited',
    week: null,
    longer: null,
    slug: 'm',
    path: null,
    ...part,
  } as never;
}

const changed = (clicksChange: number) => ({ clicksChange }) as ReviewWindow;

test('the most pressing site comes first, then the surest, then the larger loss', () => {
  // Written in the expected order. Among those to watch, a change of -3 in the week is settled by
  // the 28 days and then by the slug. A missing week counts as 0, so it ranks after -3 and before
  // +2. The clear site comes last despite the largest loss, because the state is compared first.
  const ranked = [
    review({ state: 'investigate', confidence: 'strong' }),
    review({ state: 'investigate', confidence: 'moderate', week: changed(-90) }),
    review({ state: 'blocked' }),
    review({ week: changed(-9) }),
    review({ week: changed(-3), longer: changed(-40) }),
    review({ week: changed(-3), slug: 'a' }),
    review({ week: changed(-3), slug: 'b' }),
    review({ slug: 'a' }),
    review({ week: changed(2) }),
    review({ state: 'clear', confidence: 'strong', week: changed(-99) }),
  ];
  // Reversed beforehand because sort is stable: a comparison that wrongly gave 0 would leave a
  // pair in the wrong order and fail. toReversed copies, so ranked itself remains the expectation.
  expect(ranked.toReversed().sort(compareOpportunityReviews)).toEqual(ranked);
});

// The first case has a work order, which takes precedence over the unlinked state.
test.each([
  ['unlinked', 'wo_1', 'Open work order', { lens: 'work_orders', focus: 'work-order:wo_1' }],
  [
    'unlinked',
    null,
    'Link Search Console',
    { view: 'settings', tab: 'profile', focus: 'setting:gsc_property' },
  ],
  ['stale', null, 'Check coverage', { lens: 'timeline', focus: 'check:search_console' }],
  ['frozen', null, 'Open timeline', { lens: 'timeline', focus: null }],
  ['clear', null, 'Open investigation', { lens: 'investigation', focus: 'investigation-week' }],
] as const)('a site that is %s, with Work Order %s, leads to "%s"', (state, workOrderId, label, target) => {
  expect(destination(review({ state, workOrderId }))).toMatchObject({ label, target });
});

// A loss counts as earlier when the change over 28 days is below four times that of the week. For
// -10 the bound is -40, so -41 leads to the page and -40 doesn't. A missing week counts as 0,
// which puts -12 below the bound. Without the 28 days, or in a state other than watch, the focus
// remains on the week.
test.each<[OpportunityReview['state'], number | null, number | null, string]>([
  ['watch', -10, -41, 'page:/menu'],
  ['watch', -10, -40, 'investigation-week'],
  ['watch', 3, -12, 'page:/menu'],
  ['watch', null, -12, 'page:/menu'],
  ['watch', -4, null, 'investigation-week'],
  ['investigate', -10, -90, 'investigation-week'],
])('a page to %s, at %s clicks in a week and %s in 28 days, leads to %s', (state, week, longer, focus) => {
  const of = (change: number | null) => (change === null ? null : changed(change));
  const clicks = { week: of(week), longer: of(longer) };
  const { target } = destination(review({ state, url: '/menu', workOrderId: null, ...clicks }));
  expect(target.focus).toBe(focus);
});

test('without a Google sign-in, a site to be linked leads there first', () => {
  const unlinked = review({ state: 'unlinked', workOrderId: null });
  const signIn = { label: 'Sign in to Google', target: { tab: 'data_auth', focus: 'google-sign-in' } };
  expect(destination(unlinked, 'not_connected')).toMatchObject(signIn);
  expect(destination(unlinked, 'connected')).toMatchObject({ label: 'Link Search Console' });
});
