import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { periodsEnding } from '#shared/history/periods.ts';
import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import { exactAddresses, pathOnSite } from '#shared/page-address.ts';
import { isSearchStale } from '../../sites/is-search-stale.ts';
import { requireSite } from '../../sites/require-site.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { missingPageAdvice } from '../investigation/missing-page.ts';
import { movedStep } from '../moved-step.ts';
import { lastDayWithPages } from '../search/last-day-with-pages.ts';
import { stillLow } from '../still-low.ts';
import { judgeClicks } from './judge-clicks.ts';
import { type PageHold, pageHold } from './page-hold.ts';
import { reviewInWords } from './review-in-words.ts';
import { type ReviewedPage, reviewedPages } from './reviewed-page.ts';

export interface ReviewRequest {
  siteUid: string;
  /** The page to review, in place of the one that needs it most. */
  path?: string;
  now: Date;
}

/** What is known of a page, before it is put into words. */
export interface Review extends PageHold {
  state: OpportunityReview['state'];
  confidence: OpportunityReview['confidence'];
  /** Null when no page in particular is meant. */
  page: ReviewedPage | null;
}

/** In these, a page that is gone or hidden comes before all other advice, also before leaving it as it is. */
const MENDABLE: readonly Review['state'][] = ['investigate', 'watch', 'frozen', 'clear'];

type Judged = Pick<Review, 'state' | 'confidence'>;

/** Most urgent first, as the Inbox ranks the sites. */
const URGENCY: readonly Review['state'][] = [
  'investigate',
  'blocked',
  'in_progress',
  'watch',
  'frozen',
  'clear',
];

/** The page of a site whose clicks need looking into most, or how the given one does. */
export function opportunityReview(
  stores: TaskStores,
  { siteUid, path, now }: ReviewRequest,
): OpportunityReview {
  const site = requireSite(stores.workspace, { siteUid });
  const property = searchPropertyOf(stores.gsc, site);
  const through = property && lastDayWithPages(stores.gsc, property);
  const review = reviewSite(stores, site, property, through, path, now);
  const { state, confidence, page, freeze, order } = review;
  // Whoever asks for one page is told of that page.
  const low =
    path === undefined && property && through
      ? stillLow(stores, site, property, periodsEnding(through, 28))
      : null;
  const { next, ...words } = reviewInWords(review, through, low?.next);
  // The investigation, which is opened next, says so too.
  const missing =
    page && MENDABLE.includes(state)
      ? (missingPageAdvice(stores, site, page.url) ?? (page.isGone ? movedStep(stores, site) : null))
      : null;
  return {
    siteUid,
    slug: site.slug,
    domain: site.domain,
    state,
    confidence,
    url: page?.url ?? null,
    // A given one as it was given: the asker knows the answer by it.
    path: path ?? (page && pathOnSite(site, page.url)),
    through,
    week: page?.week ?? null,
    longer: page?.longer ?? null,
    ...words,
    next: missing ?? next,
    freezeUntil: freeze.until,
    workOrderId: order?.id ?? null,
  };
}

function reviewSite(
  stores: TaskStores,
  site: SiteRow,
  property: SearchProperty | null,
  through: string | null,
  path: string | undefined,
  now: Date,
): Review {
  const reviewed = (page: ReviewedPage | null, judged: Judged): Review => ({
    ...judged,
    page,
    ...pageHold(stores.workspace, site, page?.url ?? null, now),
  });
  const named = path === undefined ? null : unreadPage(site, path);
  const pages = property && through && reviewedPages(stores, site, property, through, named?.url);
  if (!pages) {
    const state = site.gsc_property?.trim() ? 'incomplete' : 'unlinked';
    return reviewed(named, { state, confidence: 'unknown' });
  }
  const isStale = isSearchStale(through!, now);
  const reviews = pages
    .map((page) => ({ page, clicks: judgeClicks(page) }))
    .filter(({ clicks }) => path !== undefined || clicks.state !== 'clear')
    .map(({ page, clicks }) => withHold(reviewed(page, clicks)));
  const [first] = reviews.sort(compareReviews);
  const review = first ?? reviewed(named, { state: 'clear', confidence: 'strong' });
  return isStale ? { ...review, state: 'stale', confidence: 'unknown' } : review;
}

/** Nobody should start on a page that a Work Order is open on, or that has to stay as it is. */
function withHold(review: Review): Review {
  const { order, freeze } = review;
  if (order) return { ...review, state: order.isWaiting ? 'blocked' : 'in_progress' };
  return freeze.active ? { ...review, state: 'frozen' } : review;
}

function unreadPage(site: SiteRow, path: string): ReviewedPage | null {
  const [url] = exactAddresses(site, path);
  return url === undefined ? null : { url, week: null, longer: null, isGone: false, isUnusual: false };
}

/**
 * What can be chance comes after what can't, also where that is only to be watched. The rest goes by size, however strong the
 * confidence: a home page that lost half its clicks comes before a small page that lost all.
 */
function compareReviews(a: Review, b: Review): number {
  const change = ({ page }: Review, window: 'week' | 'longer') => page?.[window]?.clicksChange ?? 0;
  return (
    Number(a.confidence === 'limited') - Number(b.confidence === 'limited') ||
    URGENCY.indexOf(a.state) - URGENCY.indexOf(b.state) ||
    change(a, 'week') - change(b, 'week') ||
    change(a, 'longer') - change(b, 'longer')
  );
}
