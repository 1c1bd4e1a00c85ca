/*
 * Lists the pages or queries whose clicks moved most between the two periods of a report. Gains
 * and losses are merged and ranked by the size of the change, unless whyNoRows finds that the data
 * can't support a comparison, in which case its sentence replaces the list. Each row also carries
 * a button to watch that page or query.
 */
import { useState } from 'react';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { propertyPageLabel } from '../../../../components/format/pages.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { useSite } from '../../../../components/site/site-queries.ts';
import { HistoryWatchButton } from '../../../../components/watches/history-watch-button.tsx';
import type { WatchKind } from '../../../../components/watches/use-site-watches.ts';
import styles from './search-changes.module.css';

interface SearchChangesProps {
  report: SiteHistory;
  kind: WatchKind;
}

/**
 * How many rows show before the list is expanded; the button to expand it appears only when there
 * are more.
 */
const FEW = 5;

/** The pages or searches whose clicks changed most, up or down. */
export function SearchChanges({ report, kind }: SearchChangesProps) {
  // Kept in the component, so it goes back to the short list whenever the parent mounts it under a
  // new key.
  const [isWhole, setIsWhole] = useState(false);
  const list = kind === 'page' ? report.pages : report.queries;
  // Spreading into a new array keeps the sort from reordering the report's own lists. The sign is
  // ignored: changes of +12, −30 and +5 come out as −30, +12, +5. On a tie gains stay ahead of
  // losses, because the sort is stable.
  const rows = [...list.gains, ...list.losses].sort(
    (a, b) => Math.abs(b.clicksChange) - Math.abs(a.clicksChange),
  );
  // A reason from whyNoRows comes first, so missing coverage is never passed off as a lack of
  // change. With full coverage and at least one row the result is false, which lets the list show.
  const problem =
    whyNoRows(report, kind) ?? (rows.length === 0 && 'No click changes found in these periods.');
  return (
    <section>
      <h3 className="head">
        {kind === 'page' ? 'Pages' : 'Queries'}{' '}
        <span className="small muted">{scopeLabel(list.filterScope)}</span>
      </h3>
      {problem ? (
        <p className={`${styles.instead} muted`}>{problem}</p>
      ) : (
        <>
          <ol className={styles.changes}>
            {(isWhole ? rows : rows.slice(0, FEW)).map((row, index) => (
              <Change key={row.key} row={row} rank={index + 1} report={report} kind={kind} />
            ))}
          </ol>
          {rows.length > FEW && (
            <LinkButton data-offline-ok="" aria-expanded={isWhole} onClick={() => setIsWhole(!isWhole)}>
              {isWhole ? 'Show fewer' : `Show all ${rows.length}`}
            </LinkButton>
          )}
        </>
      )}
    </section>
  );
}

/**
 * The order of the checks decides which reason is told. An unlinked property comes first, then cut
 * rows, and only then the day counts. Null means that the lists can be compared.
 */
function whyNoRows({ property, days, pages, queries }: SiteHistory, kind: WatchKind): string | null {
  const { truncatedDays, currentDays, previousDays } = kind === 'page' ? pages : queries;
  if (!property) return 'Link Search Console to see click changes.';
  if (truncatedDays > 0) return 'Some saved rows were cut off. Click changes are unavailable.';
  // Both periods must have every day. With days at 28, coverage of 28 and 27 still withholds the
  // list, since a missing day would look like a loss or a gain of clicks.
  if (currentDays === days && previousDays === days) return null;
  return `Both periods need full coverage. Saved ${currentDays}/${days} selected days and ${previousDays}/${days} comparison days.`;
}

interface ChangeProps extends SearchChangesProps {
  row: SearchMovement;
  rank: number;
}

function Change({ row, rank, report, kind }: ChangeProps) {
  const { key, clicksChange, previous, current } = row;
  // Undefined until the site query has data; the row renders without waiting for it.
  const siteUrl = useSite(report.siteUid).data?.url;
  // Drops the query string and fragment for display only, so "/menu?size=2#top" is labelled from
  // "/menu". The s flag lets the dot match line breaks too, so nothing after the mark survives.
  // Two rows may end up with the same label, which is why the React key and the watch button use
  // the full key.
  const label = kind === 'page' ? propertyPageLabel(key.replace(/[?#].*/s, ''), report.property) : key;
  // Decides the colour and the sign, while the figure itself is printed without one.
  const isGain = clicksChange > 0;
  return (
    <li>
      <span className="muted">{rank}.</span>
      <bdi className="clip" {...tip(label, label)}>
        {label}
      </bdi>
      <span className="muted">
        <span className="unseen">Comparison clicks </span>
        {formatInt(previous.clicks)} → <span className="unseen">selected clicks </span>
        {formatInt(current.clicks)}
      </span>
      <b className={isGain ? 'up' : 'down'}>
        {isGain ? '+' : '−'}
        {formatInt(Math.abs(clicksChange))}
      </b>
      <HistoryWatchButton siteUid={report.siteUid} siteUrl={siteUrl} kind={kind} value={key} />
    </li>
  );
}
