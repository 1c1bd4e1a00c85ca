/*
 * Lets the owner go through the differences that checks of a site's pages found, with a filter, a
 * list and a comparison of the selected one. The workspace may ask for a day, which sets the first
 * filter. The filter works twice: the requested day narrows what the service is asked for, and
 * each filter then sorts through what came back. The selection picks one of the remaining rows,
 * and the comparison follows it.
 */
import { useState } from 'react';
import { isIsoDate } from '#shared/calendar-day.ts';
import type { PageChange, PageChanges as Report } from '#shared/history/page-changes.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { formatCalendarDate, formatTimestamp } from '../../../../components/format/dates.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { Section } from '../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { Skeleton } from '../../../../components/pieces/skeleton.tsx';
import { UnreadBanner } from '../../../../components/pieces/unread-banner.tsx';
import type { LensProps } from '../../lenses.ts';
import { useWorkspace } from '../../workspace.ts';
import { ChangeList } from './change-list.tsx';
import { type ChangeFilter, FIELD_LABELS, filterChanges, identity } from './change-lists.ts';
import { Comparison } from './comparison.tsx';
import styles from './page-changes.module.css';

/** What the checks of the site's pages found different. A day that was asked for opens it afresh. */
export function PageChanges({ siteUid }: LensProps) {
  // Both go into the key, so asking for the same day again, with a new nonce, mounts Changes anew
  // and drops the filter and selection made since.
  const { pageChangeDay, focusNonce } = useWorkspace();
  return (
    <Changes
      key={pageChangeDay && `${pageChangeDay} ${focusNonce}`}
      siteUid={siteUid}
      initialDay={pageChangeDay}
    />
  );
}

interface ChangesProps extends LensProps {
  initialDay: string | undefined;
}

function Changes({ siteUid, initialDay }: ChangesProps) {
  // Anything that isn't a calendar day counts as no day: the filter starts at all changes and the
  // option for the day is missing.
  const day = initialDay && isIsoDate(initialDay) ? initialDay : null;
  const [filter, setFilter] = useState<ChangeFilter>(day ? 'day' : 'all');
  // Holds the identity and not the change, because a fresh read brings new objects that would no
  // longer match by reference.
  const [selected, setSelected] = useState<string | null>(null);
  const isOfDay = filter === 'day';
  // Only the step to or from the day filter alters the request. The others share one, and just
  // sort its answer differently.
  const { data, error, loading, stale, reload } = useCall(
    'site.pageChanges',
    { siteUid, ...(isOfDay && day && { unloggedDay: day }) },
    { siteUid, invalidateDomains: ['timeline', 'runs', 'sites'] },
  );
  const changes = data?.changes ?? [];
  const rows = filterChanges(changes, filter, day);
  // A selection that is absent from the rows falls back to the first. It is undefined only when no
  // row is left, and then the empty text shows instead.
  const active = rows.find((change) => identity(change) === selected) ?? rows[0];
  // The last condition keeps the filter within reach: if a field was chosen and a new read brings
  // one change or none, the owner can still go back to all.
  const hasFilter = day !== null || changes.length > 1 || filter !== 'all';

  return (
    <Section
      title="Page changes"
      aria-label="Page changes"
      note={data && headLine(data, isOfDay)}
      // Nearly all of it only changes what is shown.
      data-offline-ok=""
      data-focus={initialDay ? inboxFocus.pageChanges(initialDay) : 'page-changes'}
      tabIndex={-1}
      actions={
        hasFilter && (
          <SelectField
            label="Filter page changes"
            layout="bare"
            options={filterOptions(day)}
            value={filter}
            onChange={(next) => {
              setFilter(next);
              // The new filter starts at its first row, even if it would still hold the change
              // that was selected.
              setSelected(null);
            }}
          />
        )
      }
    >
      <div className={styles.body}>
        {stale && data && <p className="muted">Offline · Showing saved page checks</p>}
        {error && (
          <UnreadBanner retry="Try again" onRetry={reload}>
            Could not read page changes.{' '}
            {error.isUnknownCall
              ? 'Restart the background service if you just updated Drumel.'
              : inWords(error)}
          </UnreadBanner>
        )}
        {!data &&
          !error &&
          (loading ? (
            <>
              <p className="muted">Reading page checks…</p>
              <Skeleton />
            </>
          ) : (
            <p className="muted">Page checks are unavailable.</p>
          ))}
        {data && !active && <p className="muted">{emptyText(data, isOfDay)}</p>}
        {data && active && (
          <div className={styles.changes} data-listed={changes.length > 1 ? '' : undefined}>
            {changes.length > 1 && (
              <ChangeList
                rows={rows}
                active={active}
                property={data.property}
                onSelect={(change) => setSelected(identity(change))}
              />
            )}
            <Comparison key={identity(active)} change={active} report={data} isSaved={stale} />
          </div>
        )}
      </div>
    </Section>
  );
}

function filterOptions(day: string | null): { value: ChangeFilter; label: string }[] {
  // Object.entries gives its keys as plain strings; the cast makes them field names again, which
  // the filter's type asks for.
  const fields = Object.entries(FIELD_LABELS) as [PageChange['fields'][number], string][];
  // The day comes first, and only when there is one, for without a day that filter would match
  // nothing.
  return [
    ...(day ? [{ value: 'day' as const, label: `Unlogged · ${formatCalendarDate(day)}` }] : []),
    { value: 'all', label: 'All changes' },
    { value: 'unlogged', label: 'No release logged' },
    ...fields.map(([value, label]) => ({ value, label })),
  ];
}

function headLine({ total, changes, latestObservedAt, timeZone }: Report, isOfDay: boolean): string {
  // With 80 in total and 50 at hand it starts "Latest 50 of" and then gives the 80; when all are
  // at hand, only the total. Parts that are false or null are dropped before joining, so no stray
  // dot is left.
  return [
    (total > changes.length ? `Latest ${formatInt(changes.length)} of ` : '') +
      plural(total, isOfDay ? 'unlogged change' : 'change'),
    !isOfDay && 'Last 30 days',
    latestObservedAt && `Last check ${formatTimestamp(latestObservedAt, { timeZone })}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

function emptyText({ changes, latestObservedAt }: Report, isOfDay: boolean): string {
  if (isOfDay) {
    return 'No unlogged changes for this date in the last 30 days. Choose All changes to see recent checks.';
  }
  // There are changes, but the filter left none of them over. Below this line the list itself is
  // empty, and the time of the last check tells whether there has been one at all.
  if (changes.length > 0) return 'No matching changes in this list. Choose another filter.';
  return latestObservedAt
    ? 'No differences found between comparable page checks.'
    : 'After two successful checks of the same page, any differences will appear here.';
}
