import { useId, useState } from 'react';
import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import { pageKey } from '#shared/page-address.ts';
import { wholeOf } from '#shared/search/whose-figures.ts';
import { propertyPageLabel } from '../../../components/format/pages.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Columns } from '../../../components/pieces/section.tsx';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { WhoseFigures } from '../../../components/site/whose-figures.tsx';
import { MethodNote } from '../method-note.tsx';
import type { WorkOrderDraft } from '../work-orders/work-order-draft.ts';
import { Autopsy } from './autopsy/autopsy.tsx';
import { ClicksTimeline } from './clicks/clicks-timeline.tsx';
import { Releases } from './clicks/releases.tsx';
import { PageDeclines } from './declines/page-declines.tsx';
import { Queries } from './declines/queries.tsx';
import styles from './evidence.module.css';
import { NextCheck } from './next-check/next-check.tsx';
import { WatchReason } from './next-check/watch-reason.tsx';
import { isCompared } from './report-words.ts';
import { useSmallerLoss } from './use-investigation.ts';

interface EvidenceProps {
  report: InvestigationDto;
  /** The page that a review led to */
  initialUrl: string | undefined;
  /** Null while the figures may be old. */
  onDraft: ((draft: WorkOrderDraft) => void) | null;
}

/** Read downwards: how much, when, why, what next, where. */
export function Evidence({ report, initialUrl, onDraft }: EvidenceProps) {
  // A page goes by the address that Google showed most, which can be another in other weeks.
  const isLinked = ({ key }: { key: string }) => pageKey(key) === pageKey(initialUrl ?? '');
  const linkedUrl = report.pages.find(isLinked)?.key ?? initialUrl;
  const [selectedUrl, setSelectedUrl] = useState(linkedUrl);
  const [isSiteWide, setIsSiteWide] = useState(false);
  const queriesId = useId();
  const { property, days, stale, caveats } = report;
  const smallerLoss = useSmallerLoss(report, linkedUrl);
  const pages = [...report.pages, ...smallerLoss.pages];
  const page = selectedUrl === undefined ? pages[0] : pages.find(({ key }) => key === selectedUrl);
  const current = isSiteWide ? undefined : page;
  const mayBeWatched = current?.key === linkedUrl && days === 7 && !stale && !current?.freeze.active;

  return (
    <div className={styles.evidence}>
      {current && mayBeWatched && <WatchReason report={report} page={current} />}
      {selectedUrl !== undefined && !page && !smallerLoss.loading && (
        <Banner tone="warn">
          {propertyPageLabel(selectedUrl, property)} isn’t in this period’s page declines. Showing the{' '}
          {wholeOf(report).toLowerCase()}.{pages.length > 0 && ' Choose a page below to inspect it.'}
        </Banner>
      )}
      {isCompared(report) ? (
        <>
          <WhoseFigures {...report} />
          <ClicksTimeline report={report} />
          <Columns className={styles.why}>
            <Releases report={report} page={current} />
            <Autopsy report={report} />
          </Columns>
          <NextCheck key={current?.key} report={report} page={current} onDraft={onDraft} />
          <Columns className={styles.where}>
            <PageDeclines
              report={{ ...report, pages }}
              page={current}
              controls={queriesId}
              onChoose={(url) => {
                setSelectedUrl(url);
                setIsSiteWide(false);
              }}
            />
            <Queries id={queriesId} report={report} page={current} onSiteWide={page ? setIsSiteWide : null} />
          </Columns>
        </>
      ) : (
        <>
          <EmptyState title="No final Search Console dates">{report.next}</EmptyState>
          <Releases report={report} page={current} />
        </>
      )}
      {caveats.length > 0 && (
        <MethodNote summary="Data coverage and limits">
          {caveats.map((caveat) => (
            <p key={caveat}>{caveat}</p>
          ))}
        </MethodNote>
      )}
    </div>
  );
}
