import { X } from 'lucide-react';
import { windowLabel } from '#shared/history/history-metrics.ts';
import type { SiteWatches } from '#shared/history/site-watches.ts';
import { formatTimestamp } from '../format/dates.ts';
import { Banner } from '../pieces/banner.tsx';
import { Button, IconButton } from '../pieces/button.tsx';
import { Section } from '../pieces/section.tsx';
import { EmptyState } from '../pieces/section-state.tsx';
import { Skeleton } from '../pieces/skeleton.tsx';
import styles from './site-watchlist.module.css';
import { useSiteWatches, type WatchesHandle } from './use-site-watches.ts';
import { WatchForm } from './watch-form.tsx';
import { WatchPeriod } from './watch-period.tsx';

/** The pages and searches that the owner follows on a site, week against week. */
export function SiteWatchlist({ siteUid }: { siteUid: string }) {
  return (
    <Section
      title="Watchlist"
      note="Track pages and queries with your saved Search Console data."
      aria-label="Watchlist"
    >
      {/* Afresh for each site: what was typed belongs to the other one. */}
      <WatchlistBody key={siteUid} siteUid={siteUid} />
    </Section>
  );
}

function WatchlistBody({ siteUid }: { siteUid: string }) {
  const watches = useSiteWatches(siteUid, true);
  const { data, loading, error, retry } = watches;
  if (!data)
    return loading ? (
      <>
        <p role="status" className="muted">
          Reading saved watches…
        </p>
        <Skeleton />
      </>
    ) : (
      <p role="status">
        Couldn’t read the watchlist.{' '}
        <Button size="small" onClick={retry}>
          Retry
        </Button>
      </p>
    );
  return (
    <div className={styles.watchlist}>
      <WatchForm watches={watches} count={data.items.length} />
      {error && <Banner tone="fail">{error}</Banner>}
      <WhatIsCompared {...data} />
      {data.items.length === 0 ? (
        <EmptyState title="Compare clicks, impressions and position week by week">
          Add a watch above or bookmark a page or query in Overview under Search. Each watch compares the
          latest 7 days of saved results with the previous 7.
        </EmptyState>
      ) : (
        <WatchList data={data} watches={watches} />
      )}
    </div>
  );
}

function WhatIsCompared({ state, through }: SiteWatches) {
  return (
    <>
      {state === 'unlinked' && <p>Link Search Console for this site to see reported figures.</p>}
      {state === 'waiting' && <p>Waiting for final Search Console dates.</p>}
      {through && (
        <p className="small muted prose">
          {state === 'older' && <b className="strong">Older data · </b>}
          Latest 7 saved days compared with the previous 7 · Pacific time. Missing rows stay unknown. These
          dates are independent of the history range.
        </p>
      )}
    </>
  );
}

function range(startDate: string | null, endDate: string | null): string {
  return startDate && endDate ? windowLabel({ startDate, endDate }) : '';
}

function WatchList({ data, watches }: { data: SiteWatches; watches: WatchesHandle }) {
  const { items, queryScope, pinnedPath } = data;
  const previous = range(data.previousStart, data.previousEnd);
  const latest = range(data.currentStart, data.through);
  const country = /^country:(.*)/s.exec(queryScope)?.[1]?.toUpperCase();
  return (
    <ol className={styles.watches} data-complete={data.state === 'current'}>
      {items.map(({ kind, value, addedAt, ...week }, at) => (
        <li key={`${kind} ${value}`}>
          <div>
            <span className="small muted">
              {kind === 'page' ? 'Page · Worldwide' : `Query · ${country ?? 'Worldwide'}`}
            </span>
            <bdi className="strong">{value}</bdi>
            <span className="small muted">
              #{at + 1} · Added {formatTimestamp(addedAt)}
              {kind === 'page' && value === pinnedPath && ' · Pinned in Inbox'}
            </span>
          </div>
          <WatchPeriod date={previous} sample={week.previous} />
          <WatchPeriod date={latest} sample={week.current} />
          <IconButton
            icon={X}
            size="small"
            label={`Stop watching ${kind} ${value}`}
            tip="Stop watching"
            disabled={watches.pending && 'This is being saved.'}
            onClick={() => watches.change(kind, value, false)}
          />
        </li>
      ))}
    </ol>
  );
}
