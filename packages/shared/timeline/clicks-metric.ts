import type { Known } from './known-values.ts';

/** A day of a site's timeline, as Search Console and Google Analytics count it. */
export interface TimelineRow {
  date: string;
  gscClicks: Known;
  gscNonBrandClicks: Known;
  gscImpressions: Known;
  gscPosition: Known;
  ga4OrganicSessions: Known;
}

export type ClicksMetric = 'non_brand' | 'total';

/** Clicks without searches for the brand, wherever these are told apart. */
export function chooseClicksMetric(rows: readonly TimelineRow[]): ClicksMetric {
  return rows.some((row) => row.gscNonBrandClicks !== null) ? 'non_brand' : 'total';
}

export function clicksFor(row: TimelineRow, metric: ClicksMetric): Known {
  if (metric === 'total') return row.gscClicks;
  // A part can't exceed the whole, so a day without clicks had none of these either.
  return row.gscNonBrandClicks ?? (row.gscClicks === 0 ? 0 : null);
}

export function clicksMetricLabel(metric: ClicksMetric): string {
  return metric === 'non_brand' ? 'Non-brand clicks' : 'Clicks';
}
