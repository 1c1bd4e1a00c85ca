/*
 * Renders the cells that say which site a row is and which group it belongs to. The site cell is a
 * button that hands the site's id to `onSelect`; the group cell adds a second line with either a
 * freeze or where the site stands with its repo.
 */
import { Snowflake } from 'lucide-react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { daysUntil, formatCalendarDate } from '../../../components/format/dates.ts';
import { clientGroupLabel } from '../../../components/format/labels.ts';
import { tip } from '../../../components/pieces/tip.ts';
import { SiteAvatar } from '../../../components/site/site-avatar.tsx';
import styles from './sites-table.module.css';

interface SiteCellProps {
  row: PortfolioRow;
  onSelect: (siteUid: string) => void;
}

/**
 * The tip repeats the name and domain in full, as the domain may be clipped in the cell.
 */
export function SiteCell({ row: { site_uid, name, domain, has_repo }, onSelect }: SiteCellProps) {
  return (
    <button
      type="button"
      className={styles.site}
      data-offline-ok=""
      aria-label={`Open ${name} (${domain})`}
      {...tip(`${name} (${domain}) · ${repoWords(has_repo)}`)}
      onClick={(event) => {
        // The row opens the site too.
        event.stopPropagation();
        onSelect(site_uid);
      }}
    >
      <SiteAvatar siteUid={site_uid} name={name} size={30} favicon />
      <span>
        <b>{name}</b>
        <span className="small muted clip">{domain}</span>
      </span>
    </button>
  );
}

/** A freeze says more than where the site's code is. */
export function GroupCell({ row }: { row: PortfolioRow }) {
  // Either sign is enough: the flag alone covers a freeze without an end date, and an end date
  // counts even if the flag is off.
  const isFrozen = row.has_active_freeze || row.active_freeze_until !== null;
  return (
    <span className={styles.group}>
      <span>{clientGroupLabel(row.client_group)}</span>
      {isFrozen ? <FreezeMark until={row.active_freeze_until} /> : <span>{repoWords(row.has_repo)}</span>}
    </span>
  );
}

/**
 * A null `until` means a freeze with no end, and each text has its own wording for that. With an
 * end date, the visible text counts the days left, while the hidden text adds the day itself.
 */
function FreezeMark({ until }: { until: string | null }) {
  const day = formatCalendarDate(until);
  return (
    <span
      className={styles.freeze}
      data-tip={
        until
          ? `Route freeze ends ${day}`
          : 'A route freeze is on with no end date. Lift it on the Site screen.'
      }
    >
      <Snowflake />
      {until ? `Frozen · ${daysUntil(until)}d left` : 'Frozen · no end'}
      {until && <span className="unseen"> until {day}</span>}
    </span>
  );
}

/**
 * Serves both the site's tip and the group cell, so the two use the same words.
 */
function repoWords(hasRepo: boolean): string {
  return hasRepo ? 'Repo' : 'Audit-Only';
}
