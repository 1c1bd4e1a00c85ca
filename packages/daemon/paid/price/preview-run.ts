import { getPendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { getCache } from '#engine/storage/spend/provider-cache.ts';
import { siteMonthSpendMicros, todaySpendMicros } from '#engine/storage/spend/spend-sums.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  PaidPreview,
  PaidPreviewCaps,
  PaidPreviewMethod,
  PaidRunPayload,
} from '#shared/daemon-registry/paid-preview.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import type { ServiceContext } from '../../service-context.ts';
import { readSetting } from '../../settings/workspace-settings.ts';
import { deleteLapsedPreviews, savePreview } from '../previews.ts';
import { type PaidTask, planTasks } from './plan-tasks.ts';

/** Long enough to think it over, and too short for prices to change. */
const HOLDS_MS = 30 * MINUTE_MS;

export interface Price {
  estimatedMicros: number;
  /** Tasks whose answer is there already, or was bought and is on its way. */
  known: number;
  toBuy: number;
}

/** What is still to be paid for a payload at this moment. */
export function priceOf({ stores }: ServiceContext, payload: PaidRunPayload): Price {
  const { tasks } = planTasks(stores, payload);
  const toBuy = tasks.filter((task) => !isBought(stores, task));
  return {
    estimatedMicros: sumOf(toBuy, ({ estimatedMicros }) => estimatedMicros),
    known: tasks.length - toBuy.length,
    toBuy: toBuy.length,
  };
}

export function isBought(
  { dfs }: Pick<ServiceContext['stores'], 'dfs'>,
  { cacheKey, sampleIndex }: PaidTask,
): boolean {
  const status = getPendingTask(dfs, cacheKey, sampleIndex)?.status;
  return status === 'submitted' || (status === 'completed' && getCache(dfs, cacheKey) !== null);
}

/** The caps as they stand, and those that an estimate would go over. What costs nothing goes over none. */
export function capsFor(
  { stores: { control, dfs } }: ServiceContext,
  site: SiteRow | null,
  estimatedMicros: number,
): PaidPreviewCaps {
  const { runCapMicros, dailyCapMicros, defaultMonthlySiteCapMicros } = readSetting(control, 'spend.caps');
  const dailySpentMicros = todaySpendMicros(dfs);
  // The owner can leave a site without one. Then only the others hold.
  const siteMonthlyCapMicros = site?.monthly_budget_micros ?? null;
  const siteMonthSpentMicros = site && siteMonthSpendMicros(dfs, site.site_uid);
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

/** Prices a payload and keeps it, so that a confirmation sends exactly this. Nothing is sent or charged. */
export function previewRun(
  service: ServiceContext,
  run: { method: PaidPreviewMethod; site: SiteRow | null; payload: PaidRunPayload; asked: object },
): { preview: PaidPreview; price: Price } {
  const { control } = service.stores;
  const price = priceOf(service, run.payload);
  const now = new Date();
  const preview: PaidPreview = {
    previewId: `preview_${uuidv7()}`,
    method: run.method,
    siteUid: run.site?.site_uid ?? null,
    payload: run.payload,
    estimatedMicros: price.estimatedMicros,
    createdAt: isoUtcNow(now),
    expiresAt: isoUtcNow(new Date(now.getTime() + HOLDS_MS)),
    caps: capsFor(service, run.site, price.estimatedMicros),
  };
  deleteLapsedPreviews(control);
  savePreview(control, { preview, asked: { ...run.asked }, job: null, result: null });
  return { preview, price };
}
