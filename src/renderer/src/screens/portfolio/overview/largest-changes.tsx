/*
 * Lists sites with their change in clicks as buttons with signed bars, each of which opens an
 * investigation of that site over the compared period. The caller decides on the sites and their
 * order. Bars are scaled to the largest change in the list, so their widths compare only within
 * it.
 */
import { ArrowRight } from 'lucide-react';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { formatInt, plural } from '../../../components/format/figures.ts';
import { tip } from '../../../components/pieces/tip.ts';
import type { SiteMovement } from '../model/compare-portfolio.ts';
import { investigationTarget } from '../model/portfolio-priorities.ts';
import type { PeriodDays } from '../model/portfolio-view.ts';
import styles from './next-steps.module.css';

interface LargestChangesProps {
  leaders: readonly SiteMovement[];
  days: PeriodDays;
  /**
   * Takes the uid beside the target, as the caller may have to select the site instead of opening
   * the target.
   */
  onOpen: (target: InboxTarget, siteUid: string) => void;
}

/** Bars from a middle line: gains to the right, losses to the left. */
export function LargestChanges({ leaders, days, onOpen }: LargestChangesProps) {
  // Has to come before the maximum below, which would be -Infinity for an empty list.
  if (leaders.length === 0) return <p className="muted">No sites with two complete periods to compare.</p>;
  // Signs are dropped, as a bar has half the width on either side. Changes of +40 and -10 give
  // bars of 50% and 12.5%. Where no site changed this is 0, and the bars are left out instead of
  // dividing by it.
  const largest = Math.max(...leaders.map(({ change }) => Math.abs(change)));
  return (
    <div
      role="group"
      aria-label="Largest changes in Search Console clicks"
      className={`${styles.list} ${styles.changes}`}
    >
      {leaders.map(({ row: { site_uid, name, gsc_coverage: coverage }, current, previous, change }) => (
        <button
          key={site_uid}
          type="button"
          className={styles.change}
          data-change={change > 0 ? 'gain' : change < 0 ? 'loss' : 'flat'}
          aria-label={`Investigate ${name}, ${plural(current, 'click')}, previously ${formatInt(previous)}`}
          onClick={() => onOpen(investigationTarget(site_uid, days), site_uid)}
          {...tip(`${name} · ${formatInt(previous)} → ${plural(current, 'click')}`)}
        >
          <b className="strong clip">
            {name}
            {coverage?.whoseSearches && ' · shared property'}
          </b>
          <span className={styles.bar}>
            {largest > 0 && <span style={{ width: `${(50 * Math.abs(change)) / largest}%` }} />}
          </span>
          <span className="num">
            {change > 0 && '+'}
            {formatInt(change)}
          </span>
          <ArrowRight />
        </button>
      ))}
    </div>
  );
}
