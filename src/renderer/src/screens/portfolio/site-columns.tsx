/*
 * Builds column definitions for a table of portfolio rows, each with a `cell` function that turns
 * one row into what is shown. The cells share one rule: null means that a figure isn't known and
 * gives a `NullValue` with its reason, while zero is a real figure and is printed. Only the site
 * cell acts on anything, by calling the `onSelectSite` that was passed in.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { formatDeltaPct, formatInt, formatPosition } from '../../components/format/figures.ts';
import { clientGroupLabel } from '../../components/format/labels.ts';
import { formatMicros } from '../../components/format/money.ts';
import { NullValue } from '../../components/pieces/null-value.tsx';
import type { Column } from '../../components/pieces/table.tsx';
import { tip } from '../../components/pieces/tip.ts';
import styles from './site-columns.module.css';

/** The columns of the portfolio's table. */
export function siteColumns(onSelectSite: (siteUid: string) => void): Column<PortfolioRow>[] {
  return [
    {
      id: 'site',
      heading: 'Site',
      cell: ({ site_uid, name, domain, has_repo }) => (
        <button
          type="button"
          className={styles.site}
          data-offline-ok=""
          aria-label={`Open ${name} (${domain})`}
          onClick={(event) => {
            // Stops the click at the button. A click handler on a surrounding row would otherwise
            // run as well and could open the site twice.
            event.stopPropagation();
            onSelectSite(site_uid);
          }}
          {...tip(`${name} (${domain}) · ${repoWords(has_repo)}`)}
        >
          <b className="strong clip">{name}</b>
          <span className="small muted clip">{domain}</span>
        </button>
      ),
    },
    {
      id: 'group',
      heading: 'Group',
      width: 164,
      cell: ({ client_group, has_repo }) => (
        <span className="small muted">
          {clientGroupLabel(client_group)} · {repoWords(has_repo)}
        </span>
      ),
    },
    {
      id: 'clicks',
      heading: 'Clicks',
      tip: 'Search Console clicks over the last 28 days',
      figure: true,
      width: 84,
      // Compared with null, not tested for truth, so 0 clicks shows as a figure. The coverage
      // label is the preferred reason, and the fixed sentence stands in when there is no coverage.
      cell: ({ gsc_clicks_28d: clicks, gsc_coverage: coverage }) =>
        clicks === null ? (
          <NullValue reason={coverage?.label ?? 'No GSC daily data collected yet'} />
        ) : (
          <b className="strong">{formatInt(clicks)}</b>
        ),
    },
    {
      id: 'change',
      heading: 'Change',
      tip: 'Change in clicks compared with the previous 28 days',
      figure: true,
      width: 80,
      cell: (row) => <Change {...row} />,
    },
    {
      id: 'position',
      heading: 'Avg. pos.',
      tip: 'Average Search Console position',
      figure: true,
      width: 80,
      cell: ({ gsc_avg_position_28d: position }) =>
        position === null ? (
          <NullValue reason="GSC average position unavailable" />
        ) : (
          formatPosition(position)
        ),
    },
    {
      id: 'findings',
      heading: 'Crawl issues',
      tip: 'Unresolved crawl findings',
      figure: true,
      width: 96,
      // Zero is still printed, only muted, so that rows with something to do stand out.
      cell: ({ pending_actions: findings }) => (
        <span className={findings === 0 ? 'muted' : undefined}>{formatInt(findings)}</span>
      ),
    },
    {
      id: 'spend',
      heading: 'Spend',
      tip: 'DataForSEO spend this month to date',
      figure: true,
      width: 92,
      cell: ({ mtd_spend_micros: spend }) => (
        <span className={spend === 0 ? 'muted' : undefined}>{formatMicros(spend)}</span>
      ),
    },
  ];
}

/**
 * Takes the whole row as its props, since the column spreads it, and reads just the two click
 * totals.
 */
function Change({ gsc_clicks_28d: current, gsc_clicks_prev_28d: previous }: PortfolioRow) {
  const change = formatDeltaPct(current, previous);
  if (change === null) {
    // Names the total to blame. If both are null, the current one is named, as it is checked
    // first.
    const missing = current === null ? 'Current 28-day total' : 'Previous 28-day baseline';
    return <NullValue reason={`${missing} unavailable`} />;
  }
  // Maps the tone to a class: "pass" gives "up", "fail" gives "down", and a tone without an entry
  // falls back to "muted".
  const look = { pass: 'up', fail: 'down' }[change.tone as string] ?? 'muted';
  return <span className={look}>{change.text}</span>;
}

function repoWords(hasRepo: boolean): string {
  return hasRepo ? 'Repo' : 'Audit-Only';
}
