import { isDeepStrictEqual } from 'node:util';
import { remembered } from '#shared/remembered.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import { amountsIn, amountsOn, numbersIn } from './amounts.ts';
import { factTexts } from './fact-texts.ts';

/**
 * Tells whether a fact no longer has what a page says of a price that it backed, of facts as they were and as they are. What
 * has moved to another one is as right as before.
 */
export function lostPrices(then: FactValues, now: FactValues): (factKey: string, said: string) => boolean {
  const changed = Object.keys(now).filter((key) => !isDeepStrictEqual(now[key], then[key]));
  const before = remembered((key: string) => pricesIn(then, key));
  const after = remembered((key: string) => pricesIn(now, key));
  const isSaved = (factKey: string, price: string) =>
    after(factKey).has(price) || changed.some((key) => after(key).has(price) && !before(key).has(price));
  return (factKey, said) =>
    changed.includes(factKey) && amountsOn(said).some(({ value }) => !isSaved(factKey, value));
}

/** All amounts that a fact may state. Whoever paints for "$450 to $650" paints from $450. */
export function pricesIn(facts: FactValues, key: string): Set<string> {
  const texts = key in facts ? factTexts({ [key]: facts[key] }) : [];
  const amounts = texts.flatMap((fact) => [...amountsIn(fact).map(({ value }) => value), ...numbersIn(fact)]);
  return new Set(amounts.flatMap((value) => [value, ...value.split('-')]));
}
