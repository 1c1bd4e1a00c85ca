/*
 * Turns an entry from the opportunities into the draft of a Work Order. The kind of the entry
 * decides the kind of work, the playbook, the target page and the source of the rationale. Pairs
 * and findings bring their rationale with them, while that of a quick win is put together from its
 * figures.
 */
import type { QuickWin } from '#bridge/records/site-opportunities.ts';
import { MERGE_PAGES, workOrderTitle } from '#shared/work-order-title.ts';
import {
  formatClickRange,
  formatPosition,
  positionBandLabel,
} from '../../../../components/format/figures.ts';
import { clickBasisLabel } from '../../../../components/format/labels.ts';
import type { WorkOrderDraft } from '../../work-orders/work-order-draft.ts';
import type { Inspectable } from './inspectable.ts';

/** The Work Order that an entry asks for. A finding about the site as a whole is for its first page. */
export function buildDraftFromInspectable(
  entry: Inspectable,
  siteUrl: string | null | undefined,
): WorkOrderDraft {
  // Has no default: a kind added to Inspectable without a case here leaves a path without a
  // return, which the type check reports.
  switch (entry.kind) {
    case 'quick_win':
      return {
        kind: 'page_refresh',
        playbookSlug: 'page-refresh',
        title: workOrderTitle(`Refresh "${entry.item.query}" landing page`),
        targetUrl: entry.item.pageUrl,
        rationale: quickWinRationale(entry.item),
      };
    case 'cannibalisation':
      return {
        kind: 'consolidation_redirect',
        playbookSlug: 'consolidation-redirect',
        title: workOrderTitle(`${MERGE_PAGES}"${entry.item.query}"`),
        targetUrl: entry.item.primaryUrl,
        rationale: entry.item.recommendation,
      };
    // The target falls back step by step, and an empty address counts as missing: the finding's
    // own page, then the site, then "/" when neither is known.
    case 'finding':
      return {
        kind: 'technical_repair',
        playbookSlug: 'technical-repair',
        title: workOrderTitle(entry.item.title),
        targetUrl: entry.item.url || siteUrl || '/',
        rationale: entry.item.detail,
      };
  }
}

/**
 * Position 13.08 with 12500 impressions starts as "Position 13.1 with 12500 impressions"; the
 * estimate is added in brackets if there is one.
 */
function quickWinRationale(win: QuickWin): string {
  const { position, impressions, estimatedAdditionalClicks: clicks } = win;
  const seen = `Position ${position === null ? 'unknown' : formatPosition(position)} with ${impressions} impressions`;
  // Without an estimate the sentence ends here, so that no range or target is named that nothing
  // backs.
  if (!clicks) return `${seen}.`;
  return `${seen} (est. ${formatClickRange(clicks)} clicks/month at ${targetBand(win)}, ${clickBasisLabel(clicks.basis)}).`;
}

/** The positions that an estimate is for */
export function targetBand({ targetPositionBest, targetPositionWorst }: QuickWin): string {
  // Keeps the sentence readable when the two positions give no label.
  return positionBandLabel(targetPositionBest, targetPositionWorst) ?? 'the target band';
}
