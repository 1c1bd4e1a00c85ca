/*
 * Shows a site's leading actions as a table and says in words why a cell, or the whole table, has
 * nothing in it. One query supplies the data, the error and the loading state; the column list
 * turns each action into cells, partly through the small render functions further down. Where the
 * error goes depends on whether there is data to show beside it.
 */
import type { NextAction } from '#bridge/records/site-opportunities.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { formatClickRange } from '../../../../components/format/figures.ts';
import { clickBasisLabel } from '../../../../components/format/labels.ts';
import { pagePath } from '../../../../components/format/pages.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { ProvenancePopover } from '../../../../components/provenance/provenance-popover.tsx';
import { useOpportunities } from '../../../../components/site/site-queries.ts';
import { LensError } from '../../lens-error.tsx';
import type { LensProps } from '../../lenses.ts';
import styles from './next-actions.module.css';
import { nextActionsEmptyText } from './next-actions-empty-text.ts';

/**
 * The section's title and label say 5 in plain text, so they have to change along with this.
 */
const SHOWN = 5;

/**
 * Kept outside the component, so the table gets the same array on each render; no column depends
 * on the site.
 */
const COLUMNS: readonly Column<NextAction>[] = [
  { id: 'rank', heading: '#', width: 28, cell: ({ rank }) => <span className="muted num">{rank}</span> },
  {
    id: 'action',
    heading: 'Action',
    cell: ({ title, rationale }) => (
      <>
        <b className={styles.title}>{title}</b>
        <p className="small muted">{rationale}</p>
      </>
    ),
  },
  { id: 'target', heading: 'Target URL', width: 144, cell: ({ targetUrl }) => <Target url={targetUrl} /> },
  { id: 'clicks', heading: 'Est. Monthly Clicks', width: 152, figure: true, cell: estimate },
  { id: 'freeze', heading: 'Page freeze', width: 164, cell: freeze },
];

/** What the free diagnosis would do first. */
export function NextActions({ siteUid }: LensProps) {
  const { data, error, loading, reload } = useOpportunities(siteUid);
  // Placed in one of two spots: above the table while there is still data, or in place of its rows
  // when there is none. Without an error it is falsy and neither spot shows it.
  const unread = error && <LensError what="the next actions" message={inWords(error)} onRetry={reload} />;
  return (
    <Section title="Top 5 next actions" aria-label="Top 5 next actions">
      {data && unread}
      <Table
        label="Next actions"
        density="tall"
        columns={COLUMNS}
        rows={data?.topActions.slice(0, SHOWN) ?? []}
        rowKey={({ id }) => id}
        instead={
          !data && unread ? (
            unread
          ) : (
            <span className="muted">
              {!data && loading ? 'Loading next actions…' : nextActionsEmptyText(data?.lastSnapshotAt)}
            </span>
          )
        }
      />
    </Section>
  );
}

/**
 * A null address stands for an action on the whole site. Otherwise the cell shows the short path,
 * and the tip carries the address in full.
 */
function Target({ url }: { url: string | null }) {
  if (url === null) return <NullValue reason="Site-wide action" />;
  return (
    <span className={styles.target} {...tip(url)}>
      {pagePath(url)}
    </span>
  );
}

function estimate({ estimatedMonthlyClicks: clicks, provenance }: NextAction) {
  if (!clicks) return <NullValue reason="No click estimate for this action" />;
  return (
    <>
      <ProvenancePopover provenance={provenance} title="Estimated Additional Clicks">
        <span>
          <b className={styles.title}>{formatClickRange(clicks)}</b>/month
        </span>
      </ProvenancePopover>
      <p className="small muted">{clickBasisLabel(clicks.basis)}</p>
    </>
  );
}

function freeze({ frozen, frozenUntil }: NextAction) {
  // The end date is looked at first and is enough by itself, whatever frozen says; frozen matters
  // only for a hold without a date.
  if (frozenUntil)
    return <StatusBadge tone="warn" icon="freeze" label={`Held until ${formatDay(frozenUntil)}`} />;
  if (frozen) return <StatusBadge tone="warn" icon="freeze" label="Held (no end date set)" />;
  return <StatusBadge tone="pass" label="Clear" />;
}
