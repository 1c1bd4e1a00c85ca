import { z } from 'zod';

/** A method that takes nothing refuses an empty record too. */
export const noInput = z.undefined();

/** The fields that name one site by either key. Each method decides what it needs. */
export const siteSelector = { siteUid: z.string().exactOptional(), slug: z.string().exactOptional() };

export const siteUidOnly = z.strictObject({ siteUid: z.string() });
