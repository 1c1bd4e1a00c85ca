/*
 * Renders the panel that goes through the portfolio's sites and hands one page of them at a time
 * to ReviewPage. It keeps no state: position comes in from the parent, and each action sends a
 * whole new position to onChange. The page is worked out anew on each render, because a filtered
 * or picked site outranks the stored page number.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { plural } from '../../../components/format/figures.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Pager } from '../../../components/pieces/pager.tsx';
import { StandingPanel } from '../standing-panel.tsx';
import { ReviewPage } from './review-page.tsx';
import type { ReviewPosition } from './review-position.ts';

interface OpportunityInboxProps {
  portfolio: readonly PortfolioRow[];
  /** The one site that the Inbox shows; null for all */
  siteFilter: string | null;
  position: ReviewPosition;
  onChange: (position: ReviewPosition) => void;
  /** Changes when everything is to be read anew. */
  revision: number;
  onOpenTarget: (target: InboxTarget) => void;
  onOpenOpportunity?: (siteUid: string, url: string) => void;
  onAddSite: () => void;
}

/**
 * ReviewPage has six fixed calls of useReview, one for each site it may get, so this can't grow
 * without adding calls there.
 */
export const PAGE_SIZE = 6;
/**
 * How many of the latest values in a click trend must be there for a site to count as complete.
 */
const TWO_WEEKS = 14;

/** Goes through the sites, a few at a time: what to look into in search, and on what evidence. */
export function OpportunityInbox({
  portfolio,
  siteFilter,
  position,
  onChange,
  ...props
}: OpportunityInboxProps) {
  const { open, siteUid } = position;
  const sites = portfolio.filter(({ site_uid }) => siteFilter === null || site_uid === siteFilter);
  // The filter wins over the pick. With neither, or when the site has left the portfolio, this is
  // -1.
  const picked = sites.findIndex(({ site_uid }) => site_uid === (siteFilter ?? siteUid));
  // Counted from 0: 13 sites give ceil(13 / 6) - 1 = 2. Without sites the result would be -1,
  // which Math.max lifts to 0.
  const lastPage = Math.max(0, Math.ceil(sites.length / PAGE_SIZE) - 1);
  // The site at index 7 lies on page 1, whatever page is stored. Without a pick the stored page is
  // capped, as the list may have become shorter since.
  const page = picked >= 0 ? Math.floor(picked / PAGE_SIZE) : Math.min(position.page, lastPage);
  // An open panel stays even without sites, so that NoSites can say why it is empty.
  if (!open && sites.length === 0) return null;

  // The pager counts in sites but position in pages, hence the division in onStart. Turning the
  // page also drops the pick, which would otherwise pull the view back to its own page. The key
  // mounts ReviewPage afresh for each page and revision.
  const start = page * PAGE_SIZE;
  return (
    <StandingPanel
      title="Review opportunities"
      summary={open ? 'Page clicks over 7 and 28 days' : closedSummary(sites, sites[picked])}
      isOpen={open}
      onToggle={() => onChange({ ...position, open: !open })}
      aria-label="Opportunity review"
      data-offline-ok=""
      data-focus={open ? 'opportunity-inbox' : undefined}
      data-own-keys={open ? '' : undefined}
    >
      {sites.length === 0 ? (
        <NoSites isFiltered={siteFilter !== null} onAddSite={props.onAddSite} />
      ) : (
        <>
          <Pager
            start={start}
            size={PAGE_SIZE}
            count={sites.length}
            things="sites"
            words={(range) => `Sites ${range} · Ranked on this page`}
            onStart={(next) => onChange({ open, page: next / PAGE_SIZE, siteUid: null })}
          />
          <ReviewPage
            key={`${props.revision} ${page}`}
            sites={sites.slice(start, start + PAGE_SIZE)}
            selection={siteFilter ?? siteUid}
            onPick={(uid) => onChange({ open, page, siteUid: uid })}
            onOpenTarget={props.onOpenTarget}
            onOpenOpportunity={props.onOpenOpportunity}
          />
        </>
      )}
    </StandingPanel>
  );
}

function NoSites({ isFiltered, onAddSite }: { isFiltered: boolean; onAddSite: () => void }) {
  if (isFiltered) return <p>This site is no longer in the portfolio.</p>;
  return (
    <p>
      Add a site to review its search data.{' '}
      <Button size="small" onClick={onAddSite}>
        Add a site
      </Button>
    </p>
  );
}

function closedSummary(sites: readonly PortfolioRow[], picked: PortfolioRow | undefined): string {
  if (picked) return `${picked.name} · Recheck page clicks over 7 and 28 days`;
  // A site without a trend gives undefined, which filter takes as a no. One null among the last 14
  // values rules a site out, whereas a day with 0 clicks counts as data.
  const isComplete = ({ gsc_property_trend: trend }: PortfolioRow) =>
    trend?.clicks.slice(-TWO_WEEKS).every((clicks) => clicks !== null);
  const complete = sites.filter(isComplete).length;
  return complete > 0
    ? `${complete} of ${plural(sites.length, 'site')} with two full weeks of search data`
    : 'Check search coverage and see which pages need attention';
}
