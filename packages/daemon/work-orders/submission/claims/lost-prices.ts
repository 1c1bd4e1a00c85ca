import { isDeepStrictEqual } from 'node:util';
import { remembered } from '#shared/remembered.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import { amountsOn } from './amounts.ts';
import { savedPrices } from './prices.ts';

/**
 * Tells whether a fact no longer has what a page says of a price that it backed, of facts as they were and as they are. What
 * has moved to another one is as right as before.
 */
export function lostPrices(then: FactValues, now: FactValues): (factKey: string, said: string) => boolean {
  const changed = Object.keys(now).filter((key) => !isDeepStrictEqual(now[key], then[key]));
  const before = remembered((key: string) => amountsOf(then, key));
  const after = remembered((key: string) => amountsOf(now, key));
  const isSaved = (factKey: string, price: string) => {
    // Of a price that was taken out, another fact may have told all along.
    const isShorter = after(factKey).size < before(factKey).size;
    const tellsNow = (key: string) => after(key).has(price) && (isShorter || !before(key).has(price));
    return after(factKey).has(price) || Object.keys(now).some(tellsNow);
  };
  // "Gutters and roofs for $180 to $420" has two prices.
  const pricesSaid = (said: string) => amountsOn(said).flatMap(({ value }) => value.split('-'));
  return (factKey, said) =>
    changed.includes(factKey) && pricesSaid(said).some((price) => !isSaved(factKey, price));
}

/** Whoever paints for "$450 to $650" paints from $450. */
export function amountsOf(facts: FactValues, key: string): Set<string> {
  const prices = savedPrices({ [key]: facts[key] ?? null });
  return new Set(prices.flatMap(({ value }) => [value, ...value.split('-')]));
}
