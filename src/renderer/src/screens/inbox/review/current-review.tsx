/*
 * Shows the evidence of one site's review, or an empty state with a retry when there is none, and
 * below it the buttons for the next step and for pinning a page. destination turns the review into
 * a label and a target, which follow then opens. Pinning goes through the watches handle of the
 * row, whose path tells whether a page is pinned already.
 */
import { Bookmark, BookmarkCheck } from 'lucide-react';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Disclosure } from '../../../components/pieces/disclosure.tsx';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { destination } from './destination.ts';
import { Evidence } from './evidence.tsx';
import styles from './review-page.module.css';
import type { ReviewRow } from './review-page.tsx';

interface CurrentReviewProps {
  row: ReviewRow;
  onPick: (siteUid: string) => void;
  onOpenTarget: (target: InboxTarget) => void;
  /**
   * Where given, it takes over from onOpenTarget for a review that has a URL and leads to the
   * investigation week.
   */
  onOpenOpportunity?: ((siteUid: string, url: string) => void) | undefined;
}

/** The review of one site, with its next step and the choice to stay on its page. */
export function CurrentReview({ row, onPick, onOpenTarget, onOpenOpportunity }: CurrentReviewProps) {
  const { site, review, path, watches } = row;
  // Until the settings are there, googleAccess is undefined, and destination then offers an
  // unlinked site the linking step rather than the sign-in.
  const { data: settings } = useCall('settings.get', {});
  const action = review && destination(review, settings?.googleAccess);
  // A pinned page can be let go even when its review is missing. An unpinned one is offered only
  // if the review has a week to compare; null hides the button.
  const pageToWatch = path ?? (review?.week ? review.path : null);

  function follow() {
    if (!review || !action) return;
    const { target } = action;
    // The focus on a single page, which destination picks for a loss that came earlier, must keep
    // its own target, as must work orders and settings.
    const isWeek = target.focus === inboxFocus.investigationWeek;
    if (isWeek && review.url && onOpenOpportunity) onOpenOpportunity(review.siteUid, review.url);
    else onOpenTarget(target);
  }
  function watch(page: string) {
    // It stays in view, wherever the new figures rank it.
    onPick(site.site_uid);
    // The pinned path, not the page passed in, decides whether this adds or removes. The result is
    // dropped, since the view reads watches.pending and watches.error instead.
    if (path === null) void watches.change('page', page, true, true);
    else void watches.change('page', page, false);
  }

  // The watch button needs watches.data, because without it a null path could also mean that the
  // watches are not known yet. If loading ends without data, the last paragraph offers a retry in
  // its place.
  return (
    <>
      {review ? (
        <Evidence review={review} />
      ) : (
        <EmptyState
          title={`Couldn’t check ${site.name}`}
          action={
            <Button size="small" onClick={row.reload}>
              Retry
            </Button>
          }
        >
          {row.status === 'Offline'
            ? 'Reconnect to review the latest data.'
            : 'The saved search data could not be read.'}
        </EmptyState>
      )}
      <div className={styles.actions}>
        {action && (
          <Button look="primary" arrow onClick={follow}>
            {action.label}
          </Button>
        )}
        {watches.data && pageToWatch !== null && (
          <Button
            icon={path === null ? Bookmark : BookmarkCheck}
            disabled={watches.pending && 'This is being saved.'}
            onClick={() => watch(pageToWatch)}
          >
            {path === null ? 'Watch this page' : 'Stop watching'}
          </Button>
        )}
        {review && <HowItDecides />}
      </div>
      {path !== null && (
        <p role="status" className="small muted">
          Watching <bdi className="strong">{path}</bdi> · Saved on this device. Reopen the review to check new
          figures.
        </p>
      )}
      {watches.error && (
        <p role="alert" className="down">
          {watches.error}
        </p>
      )}
      {!watches.data && !watches.loading && (
        <p>
          Saved watches unavailable.{' '}
          <Button size="small" onClick={watches.retry}>
            Retry watches
          </Button>
        </p>
      )}
    </>
  );
}

/**
 * The thresholds are fixed text, so a change to the rule has to be repeated here. By these words a
 * fall from 20 to 16 clicks is 20% but only four clicks, and so needs the 28-day loss as well.
 */
function HowItDecides() {
  return (
    <Disclosure summary={`How ${PRODUCT_NAME} decides`} className={styles.rules}>
      <p>
        Investigate a weekly drop of at least 15% and five clicks. A 15% drop of three or four clicks also
        qualifies if the same URL lost at least 15% and ten clicks over 28 days. These comparisons overlap. A
        decline alone can’t tell you what caused it.
      </p>
      <p>
        Watching here pins the page for this site across restarts. Stop watching to see the top check again.
        Manage all page and query watches in History.
      </p>
    </Disclosure>
  );
}
