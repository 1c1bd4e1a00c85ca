/*
 * Draws the collapsible daily briefing from two calls, one for the alert digest and one for a page
 * of weekly site figures. Both answers and the Inbox entries go through readBriefing on each
 * render, which narrows them to the sites shown and yields the summary sentence, the alert lists
 * and the entry to review first. The open state and the page offset are the only state held here;
 * a new offset leads to a new call for figures. Either call can fail while the other's part is
 * still drawn, each with its own retry.
 */
import { ArrowRight } from 'lucide-react';
import { type FocusEvent, useState } from 'react';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainAge } from '#shared/plain-age.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { CopyButton } from '../../../components/pieces/copy-button.tsx';
import { Pager } from '../../../components/pieces/pager.tsx';
import { UnreadBanner } from '../../../components/pieces/unread-banner.tsx';
import { StandingPanel, StandingPlace } from '../standing-panel.tsx';
import { AlertSection } from './alert-section.tsx';
import { briefingText } from './briefing-text.ts';
import { dateLabel } from './briefing-words.ts';
import styles from './digest-panel.module.css';
import { readBriefing, siteAndTitle } from './read-briefing.ts';
import { SiteRow } from './site-row.tsx';

interface DigestPanelProps {
  /** Null for all sites. Empty for the workspace, which has no briefing. */
  siteUid?: string | null;
  /** The entries that the Inbox shows, in its order */
  entries?: readonly InboxEntry[];
  /** Without it no site is shown. */
  onOpenSite?: (siteUid: string) => void;
  /**
   * Called in place of onOpenSite when the clicked site's search clicks fell.
   */
  onInvestigate: (siteUid: string) => void;
  /**
   * Without it the "Review first" button isn't drawn, even when an entry qualifies.
   */
  onReview?: (entry: InboxEntry) => void;
}

/**
 * It goes to the pager alone. The call sends only an offset, so this has to agree with the number
 * of sites in one answer.
 */
const PAGE_SIZE = 12;

/** What happened since yesterday: one line, and all of it for those who open it. */
export function DigestPanel({ siteUid = null, entries = [], ...on }: DigestPanelProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Position of the page's first site, counted from 0, so the second page begins at 12. It isn't
  // sent while a single site is chosen.
  const [offset, setOffset] = useState(0);
  // Asks for the alerts of all sites, whatever siteUid is; readBriefing does the narrowing.
  const digest = useCall('alerts.digest', {}, { invalidateDomains: ['triage'] });
  const daily = useCall('briefing.daily', siteUid ? { siteUids: [siteUid] } : { offset }, {
    enabled: on.onOpenSite !== undefined && siteUid !== '',
    invalidateDomains: ['sites', 'runs', 'timeline', 'triage'],
  });
  // If the offset is 12 and the total has dropped to 12, the page would begin past the last site.
  // Setting the offset during render makes React draw again at once, and the test for an offset
  // above 0 keeps that from looping.
  const page = daily.data;
  // Sites may have gone, and their page with them.
  if (page && offset > 0 && page.total <= offset) setOffset(0);

  // Works with whatever has arrived: a missing digest or page gives empty lists. With 12 of 30
  // sites on the page, alerts of the other 18 are left out, and the headline is counted from what
  // remains instead of taken from the digest.
  const briefing = readBriefing({ siteUid, entries, digest: digest.data, page });
  const { sites, isPaged, alerts, headline, reviewFirst } = briefing;
  // One answer, even an error, is enough to draw the panel, so a slow or failed call doesn't hide
  // the other's result.
  const isAnswered = [digest, daily].some(({ data, error }) => data !== undefined || error !== undefined);
  // The early returns come after the hooks, because React needs the same hooks in the same order
  // on each render.
  if (siteUid === '') return null;
  if (!isAnswered) return <StandingPlace />;

  // The raw value stands in when plainAge gives null or undefined.
  const since = digest.data && (plainAge(digest.data.since) ?? digest.data.since);
  return (
    <StandingPanel
      title="Daily briefing"
      note={page && dateLabel(page.generatedAt)}
      summary={briefing.sentence || digest.error?.message || 'Review weekly traffic and recent alerts.'}
      isOpen={isOpen}
      onToggle={() => setIsOpen(!isOpen)}
      data-focus={inboxFocus.digest}
      // The window has led here, to read it.
      onFocus={({ target, currentTarget }: FocusEvent) => target === currentTarget && setIsOpen(true)}
    >
      {reviewFirst && on.onReview && (
        <button type="button" className={styles.first} onClick={() => on.onReview?.(reviewFirst)}>
          <span className="strong">Review first</span>
          <span className="clip">{siteAndTitle(reviewFirst)}</span>
          <span className={styles.step}>
            {reviewFirst.action.label}
            <ArrowRight />
          </span>
        </button>
      )}
      {page && sites.length > 0 && on.onOpenSite && (
        <div>
          <header className={styles.head}>
            <h3 className="strong">Weekly search and traffic</h3>
            <CopyButton
              label={isPaged ? 'Copy this page' : 'Copy brief'}
              text={() => briefingText(page, briefing, digest.data)}
            />
          </header>
          <p className={styles.columns}>
            <span>Site</span>
            <span>Google Search</span>
            <span>Organic · GA4</span>
          </p>
          <ul className={styles.sites}>
            {sites.map((site) => (
              <li key={site.siteUid}>
                <SiteRow site={site} open={on.onOpenSite!} investigate={on.onInvestigate} />
              </li>
            ))}
          </ul>
          <Pager
            start={offset}
            size={PAGE_SIZE}
            count={page.total}
            things="sites"
            onStart={setOffset}
            asksService
          />
        </div>
      )}
      {daily.loading && !page && (
        <p role="status" className="muted">
          Reading weekly traffic…
        </p>
      )}
      {daily.error && (
        <UnreadBanner retry="Retry" onRetry={daily.reload}>
          Weekly traffic unavailable.
        </UnreadBanner>
      )}
      {digest.error && (
        <UnreadBanner retry="Retry" onRetry={digest.reload}>
          Could not read the alert history.
        </UnreadBanner>
      )}
      {digest.data && (
        <p>
          <b className="strong">Since the last digest</b> {headline} <span className="muted">{since}</span>
        </p>
      )}
      <AlertSection title="Opened" items={alerts.opened} />
      <AlertSection title="Got worse" items={alerts.worsened} />
      <AlertSection title="Cleared" items={alerts.cleared} />
      <AlertSection title="Still needs a decision" items={alerts.needsDecision} />
    </StandingPanel>
  );
}
