import { sum } from '#shared/sum.ts';
import { clicksMetricLabel } from '#shared/timeline/clicks-metric.ts';
import type { Known } from '#shared/timeline/known-values.ts';
import type { TimelineModel } from '#shared/timeline/timeline-model.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';

export type SeriesMode = 'both' | 'clicks' | 'ga4Sessions' | 'impressions';
export type SeriesField = 'clicks' | 'ga4Sessions' | 'impressions';

export interface SeriesSummary {
  /** Days with a value */
  known: number;
  total: Known;
}

/** What the chart draws: one main line, and the visits beside it or instead of it. */
export interface ShownSeries {
  /** What the owner chose, unless there is nothing of it to show. */
  mode: SeriesMode;
  mainKey: 'clicks' | 'impressions';
  showMain: boolean;
  showSessions: boolean;
  /** Without the brand's terms nobody can tell these clicks from searches for the brand. */
  isBrandMissing: boolean;
  /** The name of the clicks, everywhere in the chart */
  metricLabel: string;
  mainLabel: string;
  plotLabel: string;
  totals: Readonly<Record<SeriesField, SeriesSummary>>;
}

export function shownSeries(
  model: TimelineModel,
  chosen: SeriesMode,
  missingTerms: readonly string[],
): ShownSeries {
  const totals = {
    clicks: metricTotal(model.daily, 'clicks'),
    impressions: metricTotal(model.daily, 'impressions'),
    ga4Sessions: metricTotal(model.daily, 'ga4Sessions'),
  };
  const hasClicks = totals.clicks.known > 0;
  const hasTraffic = hasClicks || model.hasGa4;
  const mode =
    !hasTraffic && totals.impressions.known > 0
      ? 'impressions'
      : chosen !== 'both' && totals[chosen].known === 0
        ? 'both'
        : chosen;
  const mainKey = mode === 'impressions' ? 'impressions' : 'clicks';
  const showMain = mode !== 'ga4Sessions' && (mainKey === 'impressions' || hasClicks);
  const isBrandMissing = model.metric === 'non_brand' && missingTerms.includes('brand');
  const metricLabel = isBrandMissing ? 'Attributed clicks' : clicksMetricLabel(model.metric);
  const mainLabel = mainKey === 'clicks' ? metricLabel : 'Impressions';
  return {
    mode,
    mainKey,
    showMain,
    showSessions: model.hasGa4 && (mode === 'both' || mode === 'ga4Sessions'),
    isBrandMissing,
    metricLabel,
    mainLabel,
    plotLabel: showMain ? mainLabel : 'GA4 organic sessions',
    totals,
  };
}

/** Over every known day, those of incomplete weeks too. */
export function metricTotal(daily: readonly TimelinePoint[], field: SeriesField): SeriesSummary {
  const known = daily.map((day) => day[field]).filter((value) => value !== null);
  return { known: known.length, total: known.length > 0 ? sum(known) : null };
}
