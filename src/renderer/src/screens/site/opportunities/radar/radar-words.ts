/*
 * Supplies the words for the radar: why there is no estimate, how a gain reads, and the draft of a
 * work order for one page. gain and extraClicks are meant to be printed one after the other, on
 * the screen as in the draft, so their rounding has to agree.
 */
import type { QuickWin, SiteOpportunities } from '#bridge/records/site-opportunities.ts';
import type { ImpactTarget, RadarPage } from '#shared/search/impact-model.ts';
import type { OpportunityRadar } from '#shared/search/opportunity-radar.ts';
import { workOrderTitle } from '#shared/work-order-title.ts';
import { formatInt, formatPosition, plural } from '../../../../components/format/figures.ts';
import type { WorkOrderDraft } from '../../work-orders/work-order-draft.ts';
import { impactRate, impactSource } from '../simulator/impact-words.ts';

/** Estimates need so many days, all of them final. */
const SHORTEST_WINDOW = 28;

type Answer = Pick<SiteOpportunities, 'observedThrough' | 'quickWinBasis'>;

/** Why nothing can be estimated; null when it can. */
export function unavailable(
  { observedThrough, quickWinBasis }: Answer,
  radar: OpportunityRadar,
): string | null {
  // The order matters, as the first obstacle hides the later ones: a site that is not linked has
  // no observed day either, yet must be told to link first.
  const { linked, windowDays, finalDays, truncatedDays } = radar;
  if (!linked) return 'Link a Search Console property to find pages within reach of the top ten.';
  if (!observedThrough) return 'Run a free snapshot to start collecting final Search Console data.';
  if (quickWinBasis?.status === 'rejected') {
    return quickWinBasis.reason || 'Select a window of at least 28 days.';
  }
  // All three conditions are needed. Seven final days of 7 are complete but too short, and 27 of
  // 28 are long enough but incomplete.
  if (windowDays >= SHORTEST_WINDOW && finalDays === windowDays && truncatedDays === 0) return null;
  const cut = truncatedDays > 0 ? ` Google cut short ${plural(truncatedDays, 'day')}.` : '';
  return `${finalDays} of ${windowDays} final days collected for queries by page.${cut} Estimates need a complete window of at least 28 days.`;
}

/** Extra clicks. A part of one is still more than none. */
export function gain(extra: number): string {
  if (extra <= 0) return '0';
  return extra < 1 ? '<1' : `+${formatInt(extra)}`;
}

/** What stands after a gain. */
export function extraClicks(extra: number): string {
  // Rounds before choosing, to match the figure from gain: 1.4 reads "+1 extra click" and 1.5
  // reads "+2 extra clicks". Zero takes the plural.
  return extra > 0 && Math.round(extra) <= 1 ? 'extra click' : 'extra clicks';
}

interface RadarDraft {
  page: RadarPage<QuickWin>;
  /** As the window names it */
  label: string;
  target: ImpactTarget;
  radar: OpportunityRadar;
  dates: string;
}

/**
 * Expects a page with impressions, since the observed rate divides by them. The gain is copied
 * from the page, not worked out from the target, so the two must match.
 */
export function radarDraft({ page, label, target, radar, dates }: RadarDraft): WorkOrderDraft {
  const { url, lead, queries, position, clicks, impressions, extra } = page;
  return {
    kind: 'page_refresh',
    playbookSlug: 'page-refresh',
    targetUrl: url,
    title: workOrderTitle(`Review ${label} for “${lead.query}”`),
    rationale: [
      `Search Console, all countries, ${dates}.`,
      `Across ${plural(queries, 'matching query', 'matching queries')}, this page averaged position ${formatPosition(position)} with ${plural(clicks, 'click')} from ${formatInt(impressions)} impressions (${impactRate(clicks / impressions)} CTR).`,
      `At position ${target.position}, a ${impactRate(target.ctr)} CTR (${impactSource(target)}) would mean ${gain(extra)} ${extraClicks(extra)} over ${radar.windowDays} days if impressions stayed constant.`,
      'Check the intent and competing pages before proposing changes.',
    ].join(' '),
  };
}
