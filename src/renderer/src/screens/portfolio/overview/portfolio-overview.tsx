/*
 * Puts together the click trend, the next steps and the health filters for the shown sites. The
 * comparison is made once here and shared, so the trend and the next steps speak of the same sites
 * and period. The health filters remain without any rows, so a filter that leaves no sites can
 * still be lifted.
 */
import { useMemo } from 'react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { Columns } from '../../../components/pieces/section.tsx';
import { comparePortfolio } from '../model/compare-portfolio.ts';
import type { HealthChoice, PeriodDays } from '../model/portfolio-view.ts';
import type { HealthByUid, HealthCounts } from '../model/select-portfolio.ts';
import { HealthFilters } from './health-filters.tsx';
import { NextSteps } from './next-steps.tsx';
import styles from './portfolio-overview.module.css';
import { PortfolioTrend } from './portfolio-trend.tsx';

export interface PortfolioOverviewProps {
  /** The sites that are shown */
  rows: readonly PortfolioRow[];
  days: PeriodDays;
  onDays: (days: PeriodDays) => void;
  counts: HealthCounts;
  health: HealthByUid;
  filter: HealthChoice;
  onFilter: (filter: HealthChoice) => void;
  onSelectSite: (siteUid: string, lens?: InboxSiteLens) => void;
  /** The health is being read. */
  loading: boolean;
  unavailable: boolean;
  onRetry: () => void;
}

/** How the shown sites do together, and where to look first. */
export function PortfolioOverview({ rows, days, onDays, ...props }: PortfolioOverviewProps) {
  // Kept between renders for as long as `rows` is the same array; a new array with equal contents
  // compares anew.
  const comparison = useMemo(() => {
    // With no trend on any row the comparison covers 28 days, even if 7 are chosen. The parts
    // below therefore read the period from the comparison and not from `days`.
    const hasTrends = rows.some((row) => row.gsc_property_trend);
    return comparePortfolio(rows, hasTrends ? days : 28);
  }, [rows, days]);
  return (
    <Columns className={styles.overview} data-offline-ok="">
      {rows.length > 0 && (
        <>
          <PortfolioTrend comparison={comparison} rows={rows} select={onDays} />
          <NextSteps rows={rows} comparison={comparison} {...props} />
        </>
      )}
      <HealthFilters {...props} />
    </Columns>
  );
}
