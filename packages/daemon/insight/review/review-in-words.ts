/*
 * Puts a finished review into the sentences a reader sees: a headline, a reason, a next step and a
 * way to verify it. The state alone picks the branch, and within it the confidence, the page's
 * flags or a missing value refine the wording. The click comparison is built once before the
 * switch, from the week and the 28 days, and most reasons quote it. Nothing is looked up here, so
 * the review must arrive with its hold and its windows filled in. `opportunityReview` may still
 * replace `next` with advice about a missing page.
 */
import type { OpportunityReview, ReviewWindow } from '#shared/inbox/opportunity-review.ts';
import { upperFirst } from '#shared/key-to-words.ts';
import { plainDate } from '#shared/plain-date.ts';
import { formatInt, plural } from '#shared/plain-number.ts';
import { pageName } from '../../sites/page-name.ts';
import type { Review } from './opportunity-review.ts';
import type { ReviewedPage } from './reviewed-page.ts';

type Words = Pick<OpportunityReview, 'headline' | 'reason' | 'next' | 'verify'>;

const LOOK_AGAIN = 'Look again when the next full week is in.';
const COMPARE_LONGER =
  'Compare the last 28 days with those before: they show which searches lost the clicks.';
const WORTH_LOOKING_INTO = 'A weekly drop of at least 15% and five clicks.';

/**
 * What was found, why, what to do, and how to tell whether that helped or what else to look out for. Nobody is told to
 * wait where the whole site has lost clicks: `aboutSite` is what to do then.
 */
export function reviewInWords(review: Review, through: string | null, aboutSite?: string): Words {
  const { state, confidence, page, freeze, order } = review;
  const name = page ? pageName(page.url) : 'the site';
  // Empty without a page, and also when neither window could be compared. That is why the reasons
  // below trim their text or fall back with `||`.
  const clicks = page ? clicksInWords(page) : '';
  switch (state) {
    case 'investigate':
      // A drop that may be chance gets the milder headline. Only this half of the state advises
      // holding still, so only here does `aboutSite` take over.
      if (confidence === 'limited') {
        return {
          headline: `${upperFirst(name)} had fewer Google clicks in the latest week`,
          reason: clicks,
          next:
            aboutSite ?? 'Change nothing because of it yet. See whether one search lost most of the clicks.',
          verify: 'Compare the same page over the next full week.',
        };
      }
      return {
        headline: `${upperFirst(name)} is losing Google clicks`,
        reason: clicks,
        next: 'Find out which searches lost the clicks before changing the page.',
        verify: 'Compare the same page over the next full week.',
      };
    // A page that is gone keeps its own advice even when `aboutSite` is given. Otherwise
    // `aboutSite` comes first, then the longer comparison for an unusual loss, then waiting.
    case 'watch':
      return {
        headline: page?.isGone ? `Google didn't show ${name} in the latest week` : `Keep an eye on ${name}`,
        reason: page?.isGone ? `It had clicks before. ${clicks}`.trim() : clicks,
        next: page?.isGone
          ? 'Check that the page answers and that Google may list it.'
          : (aboutSite ?? (page?.isUnusual ? COMPARE_LONGER : LOOK_AGAIN)),
        verify: WORTH_LOOKING_INTO,
      };
    // `withHold` sets this state and `in_progress` only when there is an order, which is what
    // makes `order!` hold in both.
    case 'blocked':
      return {
        headline: `A Work Order on ${name} is waiting for you`,
        reason: `“${order!.title}” can't go on by itself. ${clicks}`.trim(),
        next: 'Open the Work Order and answer what it needs.',
        verify: 'Whether the Work Order moves on.',
      };
    case 'in_progress':
      return {
        headline: `A Work Order is open on ${name}`,
        reason: `“${order!.title}” isn't finished or measured yet. ${clicks}`.trim(),
        next: 'See it through before starting anything else on the page.',
        verify: "The page's clicks in the weeks after the change goes live.",
      };
    case 'frozen':
      return {
        headline: `${upperFirst(name)} is frozen while a release is measured`,
        reason: clicks || 'A change now would blur what the release did.',
        next: freeze.until
          ? `Leave the page as it is until ${plainDate(freeze.until)}.`
          : 'Leave the page as it is until the freeze is lifted.',
        verify: "The release's own comparison of the days before and after it.",
      };
    case 'unlinked':
      return {
        headline: 'Search Console is not linked',
        reason: 'Without it nobody knows how many clicks a page gets from Google.',
        next: "Link the property in the site's settings.",
        verify: 'The first days of searches arrive within minutes of that.',
      };
    // Reached with a property set but no comparison possible: `through` is null when no last day
    // was found, and a date when rows of the two weeks are missing.
    case 'incomplete':
      return {
        headline:
          through === null
            ? 'No searches have been collected yet'
            : 'The latest two weeks of searches are not all known',
        reason: 'A page can be compared only when every row of both weeks is there.',
        next: 'Collect the days that are missing, or wait until Google has shown the site for two weeks.',
        verify: 'Whether the latest 14 days are all known.',
      };
    // Staleness replaces whatever state was judged, so a page and its clicks may still be there,
    // or neither.
    case 'stale':
      return {
        headline: `No searches have come in since ${plainDate(through)}`,
        reason: `What is known is too old to act on. ${clicks}`.trim(),
        next: 'Check the Google sign-in and the property, then collect the latest days.',
        verify: 'Whether new days arrive. Google finishes each within two to three days.',
      };
    // A page is present only when one was asked for by path, since clear pages are dropped from
    // the general search.
    case 'clear':
      return page
        ? {
            headline: clicks
              ? `${upperFirst(name)} holds its clicks`
              : `There are no clicks to compare for ${name}`,
            reason: clicks || 'Google named it in neither week, or only in the latest.',
            next: LOOK_AGAIN,
            verify: WORTH_LOOKING_INTO,
          }
        : {
            headline: 'No page lost enough clicks to look into',
            reason: `Every page was compared up to ${plainDate(through)}.`,
            next: aboutSite ?? LOOK_AGAIN,
            verify: WORTH_LOOKING_INTO,
          };
  }
}

/**
 * Each window is a full sentence of its own, so either can be left out. `compared` stops at "than"
 * or "as many as", and the period before is added here.
 */
function clicksInWords({ week, longer }: ReviewedPage): string {
  return [
    ...(week ? [`${compared(week, `in the week to ${plainDate(week.postEnd)}`)} in the week before.`] : []),
    ...(longer ? [`${compared(longer, 'over 28 days')} in the 28 days before.`] : []),
  ].join(' ');
}

/**
 * With 40 clicks before and 30 now, the change of -10 gives "10 fewer (25%) than" after the count
 * and the period.
 */
function compared({ preClicks, postClicks, clicksChange }: ReviewWindow, when: string): string {
  const clicks = `${plural(postClicks, 'click')} ${when}`;
  if (clicksChange === 0) return `${clicks}, as many as`;
  const change = `${formatInt(Math.abs(clicksChange))} ${clicksChange < 0 ? 'fewer' : 'more'}`;
  // From zero clicks there is no percentage to give, and dividing would print Infinity, so only
  // the difference is told.
  const share = preClicks === 0 ? '' : ` (${Math.round((100 * Math.abs(clicksChange)) / preClicks)}%)`;
  return `${clicks}, ${change}${share} than`;
}
