import { getDispatchIntent } from '#engine/storage/spend/dispatch-intents.ts';
import { spentUnderDailyCap, spentUnderSiteCap } from '#engine/storage/spend/spend-sums.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { capsToRaise } from '#shared/caps-to-raise.ts';
import type { PaidPreviewCaps } from '#shared/daemon-registry/paid-preview.ts';
import { SpendCapError } from '#shared/errors/app-error.ts';
import type { Stored } from '../service-context.ts';
import { readSetting } from '../settings/workspace-settings.ts';
import type { Purchase } from './buy/purchases.ts';

/** The caps as they stand, and those that an estimate would go over. What costs nothing goes over none. */
export function capsFor({ stores }: Stored, site: SiteRow | null, estimatedMicros: number): PaidPreviewCaps {
  const { control, dfs } = stores;
  const { runCapMicros, dailyCapMicros, defaultMonthlySiteCapMicros } = readSetting(control, 'spend.caps');
  const dailySpentMicros = spentUnderDailyCap(dfs);
  // The owner can leave a site without one. Then only the others hold.
  const siteMonthlyCapMicros = site?.monthly_budget_micros ?? null;
  const siteMonthSpentMicros = site && spentUnderSiteCap(dfs, site.site_uid);
  const siteLeftMicros =
    siteMonthlyCapMicros === null ? null : siteMonthlyCapMicros - (siteMonthSpentMicros ?? 0);
  // Only a prospect's first audit has no site yet: the one that a confirmation adds gets the default cap.
  const siteMayCostMicros = site ? siteLeftMicros : defaultMonthlySiteCapMicros;
  const exceeds: PaidPreviewCaps['exceeds'] = [];
  if (estimatedMicros > 0) {
    if (estimatedMicros > runCapMicros) exceeds.push('run');
    if (dailySpentMicros + estimatedMicros > dailyCapMicros) exceeds.push('daily');
    if (siteMayCostMicros !== null && estimatedMicros > siteMayCostMicros) exceeds.push('site_monthly');
  }
  return {
    runCapMicros,
    dailyCapMicros,
    dailySpentMicros,
    dailyRemainingMicros: Math.max(0, dailyCapMicros - dailySpentMicros),
    siteMonthlyCapMicros,
    siteMonthSpentMicros,
    siteMonthlyRemainingMicros: siteLeftMicros && Math.max(0, siteLeftMicros),
    exceeds,
  };
}

/**
 * Money is set aside at its estimate. Where the requests before turned out dearer, or the owner lowered a cap meanwhile,
 * the rest of a run would go over.
 */
export function assertWithinCaps(
  { stores }: Stored,
  site: SiteRow,
  purchases: readonly Pick<Purchase, 'intentId'>[],
): void {
  const caps = capsFor({ stores }, site, 0);
  const runMicros = purchases.reduce((sum, { intentId }) => {
    const { actual_micros, estimated_micros } = getDispatchIntent(stores.dfs, intentId)!;
    return sum + (actual_micros ?? estimated_micros);
  }, 0);
  const exceeds: PaidPreviewCaps['exceeds'] = [];
  if (runMicros > caps.runCapMicros) exceeds.push('run');
  if (caps.dailySpentMicros > caps.dailyCapMicros) exceeds.push('daily');
  if (caps.siteMonthSpentMicros! > (caps.siteMonthlyCapMicros ?? Number.POSITIVE_INFINITY)) {
    exceeds.push('site_monthly');
  }
  if (exceeds.length === 0) return;
  throw new SpendCapError(
    'The rest of this run would go over a spend cap, so it was not sent.',
    { exceeds, runMicros },
    `What was bought is kept. Raise ${capsToRaise(exceeds)} and price the rest again.`,
  );
}

/** The refusal of a run of which nothing was sent yet. */
export function goesOverCaps(exceeds: PaidPreviewCaps['exceeds'], estimatedMicros: number): SpendCapError {
  return new SpendCapError(
    'This run would go over a spend cap, so nothing was sent.',
    { exceeds, estimatedMicros },
    `Check less at once, or raise ${capsToRaise(exceeds)} and price the run again.`,
  );
}
