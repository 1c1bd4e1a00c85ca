import clickRates from './click-rates.json' with { type: 'json' };

/** The impressions that a site's own rate at a position needs before it says more than the usual one. */
export const MIN_CTR_SAMPLE = 200;

export interface ClickRate {
  ctr: number;
  /** The impressions behind the site's own rate; null for the usual one. */
  sample: number | null;
}

const USUAL = new Map(clickRates.rates.map(({ position, ctr }) => [position, ctr]));

/** How often people usually click at a place, also between two. */
export function usualRate(position: number): number {
  const above = Math.max(1, Math.floor(position));
  const [rate, next] = [USUAL.get(above) ?? 0, USUAL.get(above + 1) ?? 0];
  return rate + Math.max(0, position - above) * (next - rate);
}

interface Row {
  position: number;
  impressions: number;
  clicks: number;
}

/**
 * Whether a page is clicked more than twice as often as usual at its place, as by people who look for the business and no
 * other. Where few saw it, a click or two are chance.
 */
export function isSoughtOut({ position, impressions, clicks }: Row): boolean {
  return clicks > 2 * impressions * usualRate(position) + 2;
}

/** How often people click at each position: on this site where enough of them saw it, and elsewhere as is usual. */
export class ClickRates {
  readonly #seen = new Map<number, { impressions: number; clicks: number }>();

  add({ position, impressions, clicks }: Row): void {
    const at = this.#seen.getOrInsertComputed(Math.round(position), () => ({ impressions: 0, clicks: 0 }));
    at.impressions += impressions;
    at.clicks += clicks;
  }

  at(position: number): ClickRate {
    const own = this.#seen.get(position);
    return own && own.impressions >= MIN_CTR_SAMPLE
      ? { ctr: own.clicks / own.impressions, sample: own.impressions }
      : { ctr: USUAL.get(position) ?? 0, sample: null };
  }
}
