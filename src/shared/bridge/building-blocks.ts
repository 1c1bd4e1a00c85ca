import { z } from 'zod';

/** Shared, not made anew for each field: the contract has thousands, and start-up would feel it. */

export const noInput = z.strictObject({});
export const nonEmptyText = z.string().min(1);
export const optionalNonEmptyText = nonEmptyText.exactOptional();

export const oneSite = z.strictObject({ siteUid: nonEmptyText });
/** Without a site the call is about all of them. */
export const siteOrAll = z.strictObject({ siteUid: optionalNonEmptyText });
