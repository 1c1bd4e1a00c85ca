import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { useSiteWatches, type WatchesHandle } from '../../../components/watches/use-site-watches.ts';
import { STATE_WORDS } from './review-order.ts';

export interface SiteReview {
  review: OpportunityReview | null;
  /** The page that the owner pinned for this site */
  path: string | null;
  /** One or two words on where it stands */
  status: string;
  watches: WatchesHandle;
  loading: boolean;
  reload: () => void;
}

/** The review of one site: of its pinned page, or of its best chance. Without a site nothing is read. */
export function useReview(site: PortfolioRow | undefined): SiteReview {
  const siteUid = site?.site_uid ?? '';
  const watches = useSiteWatches(siteUid);
  const path = watches.data?.pinnedPath ?? null;
  const isWaiting = watches.loading && !watches.data;
  const read = useCall(
    'site.opportunityReview',
    { siteUid, ...(path !== null && { path }) },
    {
      enabled: siteUid !== '' && !isWaiting,
      siteUid,
      invalidateDomains: ['sites', 'runs', 'timeline', 'work_orders', 'triage'],
    },
  );
  const isCurrent =
    !read.error &&
    !read.stale &&
    read.data?.siteUid === siteUid &&
    (path === null || read.data.path === path);
  const review = isCurrent ? (read.data ?? null) : null;

  function status(): string {
    if (isWaiting) return 'Checking…';
    if (read.stale) return 'Offline';
    if (review) return STATE_WORDS[review.state];
    return read.loading ? 'Checking…' : 'Unavailable';
  }
  return {
    review,
    path,
    status: status(),
    watches,
    loading: isWaiting || (read.loading && !read.stale),
    reload: read.reload,
  };
}
