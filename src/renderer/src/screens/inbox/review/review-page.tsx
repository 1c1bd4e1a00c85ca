import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { CurrentReview } from './current-review.tsx';
import { compareOpportunityReviews } from './review-order.ts';
import styles from './review-page.module.css';
import { SitePicker } from './site-picker.tsx';
import { type SiteReview, useReview } from './use-review.ts';

export interface ReviewRow extends SiteReview {
  site: PortfolioRow;
}

interface ReviewPageProps {
  /** At most six */
  sites: readonly PortfolioRow[];
  /** The site that was picked */
  selection: string | null;
  onPick: (siteUid: string) => void;
  onOpenTarget: (target: InboxTarget) => void;
  onOpenOpportunity?: ((siteUid: string, url: string) => void) | undefined;
}

/** The sites of one page by what needs looking at most, and the review of one of them. */
export function ReviewPage({ sites, selection, onPick, ...on }: ReviewPageProps) {
  const reviews = [
    useReview(sites[0]),
    useReview(sites[1]),
    useReview(sites[2]),
    useReview(sites[3]),
    useReview(sites[4]),
    useReview(sites[5]),
  ];
  const rows = rank(sites.map((site, at) => ({ site, ...reviews[at]! })));
  const picked = rows.find(({ site }) => site.site_uid === selection);
  // Until all have answered, the first could still change.
  const isUndecided = rows.some(({ loading, review }) => loading && !review);
  const current = picked ?? (isUndecided ? undefined : rows[0]);

  return (
    <div className={styles.page}>
      {rows.length > 1 && <SitePicker rows={rows} current={current} onPick={onPick} />}
      <div className={styles.content}>
        {current && (current.review || !current.loading) ? (
          <CurrentReview key={current.site.site_uid} row={current} onPick={onPick} {...on} />
        ) : (
          <p role="status" className="muted">
            Checking saved search data…
          </p>
        )}
      </div>
    </div>
  );
}

/** Those without a review come last, in the portfolio's order. */
function rank(rows: readonly ReviewRow[]): readonly ReviewRow[] {
  const reviewed = rows.filter(({ review }) => review !== null);
  const others = rows.filter(({ review }) => review === null);
  return [...reviewed.sort((a, b) => compareOpportunityReviews(a.review!, b.review!)), ...others];
}
