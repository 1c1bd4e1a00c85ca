import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { pagePath, propertyPageLabel } from '../../../../components/format/pages.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import type { DeclinedPage } from '../report-words.ts';

interface WatchReasonProps {
  report: InvestigationDto;
  page: DeclinedPage;
}

/** Why the Inbox said to wait, as long as that was said of the very figures on the screen. */
export function WatchReason({ report, page }: WatchReasonProps) {
  const { siteUid, property } = report;
  const { data, error, loading, stale } = useCall(
    'site.opportunityReview',
    { siteUid, path: pagePath(page.key) },
    { siteUid, invalidateDomains: ['timeline', 'runs', 'sites', 'work_orders', 'triage'] },
  );
  if (!data || error || loading || stale || !isWatched(data, report, page)) return null;
  return (
    <Banner tone="data">
      <b className="strong">Watch {propertyPageLabel(page.key, property)}</b> · {data.reason} {data.next}
    </Banner>
  );
}

export function isWatched(
  { state, siteUid, url, week }: Pick<OpportunityReview, 'state' | 'siteUid' | 'url' | 'week'>,
  { siteUid: site, previous, current }: Pick<InvestigationDto, 'siteUid' | 'previous' | 'current'>,
  page: Pick<DeclinedPage, 'key' | 'previous' | 'current'>,
): boolean {
  return (
    state === 'watch' &&
    siteUid === site &&
    url === page.key &&
    week !== null &&
    week.preStart === previous?.startDate &&
    week.preEnd === previous.endDate &&
    week.postStart === current?.startDate &&
    week.postEnd === current.endDate &&
    week.preClicks === page.previous.clicks &&
    week.postClicks === page.current.clicks
  );
}
