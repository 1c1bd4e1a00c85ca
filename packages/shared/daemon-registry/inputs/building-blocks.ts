import { z } from 'zod';
import { nonNegativeIntSchema } from '../primitives.ts';

/** A method that takes nothing refuses an empty record too. */
export const noInput = z.undefined();

/** Shared, not made anew for each field: hundreds of fields are of these kinds, and start-up would feel it. */
export const optionalString = z.string().exactOptional();
export const optionalNullableString = z.string().nullable().exactOptional();
export const optionalStrings = z.array(z.string()).exactOptional();
export const optionalBoolean = z.boolean().exactOptional();
export const optionalNumber = z.number().exactOptional();
export const optionalCount = nonNegativeIntSchema.exactOptional();

/** The fields that name one site by either key. Each method decides what it needs. */
export const siteSelector = { siteUid: optionalString, slug: optionalString };

export const siteUidOnly = z.strictObject({ siteUid: z.string() });
