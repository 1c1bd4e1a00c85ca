import { z } from 'zod';
import {
  nullableCount,
  nullableInt,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import { formatInt } from '#shared/plain-number.ts';

/** Shared, not made anew for each field: the contract has thousands, and start-up would feel it. */

export const noInput = z.strictObject({});
export const nonEmptyText = z.string().min(1);
export const optionalNonEmptyText = nonEmptyText.exactOptional();

/** What people type: a longer one is refused in a sentence that they understand. */
export function textUpTo(most: number, what: string) {
  return z.string().max(most, `Keep ${what} to ${formatInt(most)} characters.`);
}

export const texts = z.array(z.string());
export const nullableBoolean = z.boolean().nullable();

/** For a field that may be left out and then counts as unknown or not set. */
export const nullUnlessGiven = {
  text: nullableString.default(null),
  int: nullableInt.default(null),
  count: nullableCount.default(null),
};

export const oneSite = z.strictObject({ siteUid: nonEmptyText });
/** Without a site the call is about all of them. */
export const siteOrAll = z.strictObject({ siteUid: optionalNonEmptyText });
