/*
 * Writes the simulator's comparison as plain text, one line per array entry. The cohort supplies
 * the totals, which are estimated once for each target; then each contributing page is estimated
 * for the active target alone. The closing lines state the limits of the model, so that the text
 * can be read without the screen.
 */
import { type Cohort, type ImpactTarget, impactEstimate } from '#shared/search/impact-model.ts';
import type { OpportunityRadar } from '#shared/search/opportunity-radar.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { impactChange, impactClicks, impactRate, impactSource } from './impact-words.ts';

/** What the compared figures are taken from */
export interface ImpactScope {
  /**
   * Left out of the heading, separator included, when there is none.
   */
  property: string | null | undefined;
  /** Whether words leave only some of the queries */
  filtered: boolean;
  /** First and last day, in words */
  dates: string;
  report: OpportunityRadar;
}

/** The comparison as a text to pass on; empty while there is nothing to compare. */
export function impactPlan(
  { property, filtered, dates, report }: ImpactScope,
  cohort: Cohort,
  targets: readonly ImpactTarget[],
  active: ImpactTarget,
): string {
  // Nothing below may run without impressions: the observed rate would divide by zero, and the
  // estimate of the whole cohort is taken to exist.
  if (cohort.impressions === 0) return '';
  const { contributions, clicks, impressions, queries, shared, frozen } = cohort;
  // The inner lists drop absent parts with filter(Boolean). The outer one must not, because its
  // empty strings are the blank lines between sections.
  return [
    ['SEO impact plan', property].filter(Boolean).join(' · '),
    [
      `Search Console · All countries · ${dates} · ${report.finalDays} final days`,
      report.stale && 'Older data',
      filtered && 'Filter applied',
    ]
      .filter(Boolean)
      .join(' · '),
    `Selected ${plural(contributions.length, 'page')}. Excluded ${plural(frozen, 'held page')} and ${plural(shared, 'shared query', 'shared queries')} from both totals.`,
    `Observed ${plural(clicks, 'click')} across ${formatInt(impressions)} impressions (${impactRate(clicks / impressions)} CTR) for ${plural(queries, 'query', 'queries')}.`,
    '',
    'Scenarios over the same period',
    ...targets.map((target) => {
      const { modelled, change } = impactEstimate(cohort, target)!;
      return `Position ${target.position} · ${impactRate(target.ctr)} CTR (${impactSource(target)}) · ${impactClicks(modelled)} clicks (${impactChange(change)})`;
    }),
    '',
    `Selected target · position ${active.position}`,
    ...contributions.map((page) => {
      // A selected page can have no estimate even when the cohort has one, if its queries are all
      // shared with other selected pages. It keeps its line, so the lines match the number of
      // pages given as selected.
      const estimate = impactEstimate(page, active);
      if (!estimate) return `${page.url} · No unique queries left after exclusions`;
      const { modelled, change } = estimate;
      return `${page.url} · ${plural(page.queries, 'query', 'queries')} · ${formatInt(page.impressions)} impressions · ${formatInt(page.clicks)} → ${impactClicks(modelled)} clicks (${impactChange(change)})`;
    }),
    '',
    `Only query and page pairs averaging worse than position 10 and no worse than 20 with at least ${report.minImpressions} impressions per 28 days qualify. Recognised brand queries are excluded.`,
    `The model holds impressions constant and applies one target CTR to each page. Site rates need ${report.minCtrSample} impressions at the rounded position. Other rates use Drumel’s default curve.`,
    'Totals use unrounded values. Ranking, demand and clicks can all change. Check search intent and competing pages before making changes.',
  ].join('\n');
}
