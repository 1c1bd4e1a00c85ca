import { z } from 'zod';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import {
  deleteConfig,
  getConfig,
  getConfigEntry,
  setOwnConfig,
} from '#engine/storage/control/service-config.ts';
import type { DispatchMode } from '#engine/storage/spend/dispatch-intents.ts';
import { DAY_MS } from '#shared/durations.ts';
import { readForm } from '#shared/read-form.ts';
import { chargeOf } from '../../sources/dataforseo/ask-dataforseo.ts';

/** In micro-dollars, from DataForSEO's public price pages as of November 2026. */
const SEARCH: Prices = { queued: 600, live: 2_000 };
/** One answer of an AI assistant, queued. */
export const ANSWER_PRICE = 1_200;
/** The request and the one row that answers it. */
export const LINKS_PRICE = 24_036;
const KEYWORDS_REQUEST = 12_000;
const KEYWORDS_EACH = 120;
/** A search with an operator is charged five times. */
const OPERATOR =
  /\b(all(inanchor|intext|intitle|inurl)|cache|define|filetype|id|in(anchor|text|title|url)|info|link|related|site):/i;

const OWN_PRICES = 'paid.own_prices';

const pricesForm = z.object({ queued: z.number().int().min(0), live: z.number().int().min(0) });
type Prices = z.infer<typeof pricesForm>;

const perRequest = z.array(z.object({ cost_type: z.literal('per_request'), cost: z.number() })).min(1);
const priceListForm = z.object({
  price: z.object({
    serp: z.object({
      task_post: z.object({ priority_normal: perRequest }),
      live: z.object({ advanced: z.object({ priority_normal: perRequest }) }),
    }),
  }),
});

/** Keeps what an account pays for a search, from its own price list. Answers whether the list told it. */
export function savePriceList(control: ControlStore, account: unknown): boolean {
  const read = priceListForm.safeParse(account);
  if (!read.success) return false;
  const { task_post, live } = read.data.price.serp;
  const queued = chargeOf(task_post.priority_normal[0]!.cost);
  const atOnce = chargeOf(live.advanced.priority_normal[0]!.cost);
  // A price of nothing would pass every cap.
  if (!queued || !atOnce) return false;
  setOwnConfig(control, OWN_PRICES, JSON.stringify({ queued, live: atOnce }));
  return true;
}

/** Whether they were read within the last day. */
export function areOwnPricesCurrent(control: ControlStore): boolean {
  const readAt = getConfigEntry(control, OWN_PRICES)?.updatedAt;
  return readAt !== undefined && Math.abs(Date.now() - Date.parse(readAt)) < DAY_MS;
}

export function forgetOwnPrices(control: ControlStore): void {
  deleteConfig(control, OWN_PRICES);
}

/** The most that a search can cost. An AI Overview costs as much again, and that is returned when none came. */
export function searchPrice(
  control: ControlStore,
  keyword: string,
  mode: DispatchMode,
  withOverview = false,
): number {
  const prices = readForm(pricesForm, getConfig(control, OWN_PRICES)) ?? SEARCH;
  return prices[mode] * (withOverview ? 2 : 1) * (OPERATOR.test(keyword) ? 5 : 1);
}

export function keywordsPrice(count: number): number {
  return KEYWORDS_REQUEST + KEYWORDS_EACH * count;
}
