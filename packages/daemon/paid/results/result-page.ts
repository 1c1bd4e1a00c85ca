import { z } from 'zod';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Stored } from '../../service-context.ts';
import { ownAddresses } from '../../sites/own-hosts.ts';
import type { BoughtResult } from './store-results.ts';

const text = z.string().nullish().catch(null);
const whole = z.number().int().positive().nullish().catch(null);

const linkForm = z.object({ domain: text, url: text });

/** Any field may be missing, and there are dozens of other kinds of items. */
const itemForm = z.object({
  type: z.string(),
  rank_group: whole,
  rank_absolute: whole,
  title: text,
  domain: text,
  url: text,
  cid: text,
  place_id: text,
  rating: z.object({ value: z.number().nullish(), votes_count: z.number().nullish() }).nullish().catch(null),
  items: z
    .array(z.object({ references: z.array(linkForm).nullish().catch(null) }))
    .nullish()
    .catch(null),
  references: z.array(linkForm).nullish().catch(null),
});
export type ResultItem = z.infer<typeof itemForm>;

const pageForm = z.object({ datetime: text, items: z.array(z.unknown()).nullish() });

export interface ResultPage {
  observedAt: string | null;
  items: ResultItem[];
}

/** The page of results in an answer. An empty answer is a page without any. */
export function resultPage(result: unknown): ResultPage {
  const page = pageForm.safeParse(Array.isArray(result) ? result[0] : null).data;
  return {
    observedAt: page ? instantIn(page) : null,
    items: (page?.items ?? []).flatMap((item) => itemForm.safeParse(item).data ?? []),
  };
}

/** When the provider looked: "2026-11-20 06:50:00 +00:00". Null where it doesn't say. */
export function instantIn({ datetime }: { datetime?: string | null | undefined }): string | null {
  const at = Date.parse(datetime?.replace(' +00:00', 'Z').replace(' ', 'T') ?? '');
  return Number.isNaN(at) ? null : isoUtcNow(new Date(at));
}

/** Tells which results and links lead to a site. It may have got another domain since they were asked for. */
export function linksTo(
  { stores }: Stored,
  { site, context }: BoughtResult<{ targetDomain: string | null }>,
): (link: z.infer<typeof linkForm>) => boolean {
  const isOwn = ownAddresses(stores, site);
  return ({ domain, url }) => isOwn(url || domain) || normalizeDomain(domain || url) === context.targetDomain;
}

/** The first three, in the form in which rivals are read. */
export function firstRivals(others: readonly ResultItem[]): object[] {
  return others.slice(0, 3).map(({ rank_group, rank_absolute, title, domain, url, cid, rating }) => ({
    position: rank_group ?? null,
    rank_absolute: rank_absolute ?? null,
    title: title ?? null,
    domain: normalizeDomain(domain || url) || null,
    url: url ?? null,
    ...(cid && { cid }),
    rating: rating?.value ?? null,
    reviews: rating?.votes_count ?? null,
  }));
}
