import { z } from 'zod';

/** The schedule of a site's weekly report, a file written into the product's own folder. */

export const weeklyDigestInput = z.strictObject({ siteUid: z.string().min(1) });

export const weeklyDigestSettings = weeklyDigestInput.extend({ enabled: z.boolean() });

export const weeklyDigestSchema = weeklyDigestSettings.extend({
  /** "waiting" is for the week's figures; "ready" has saved the latest report, "failed" has not. */
  status: z.enum(['off', 'scheduled', 'waiting', 'ready', 'failed']),
  /** The next report, or the next attempt at this one. */
  nextDue: z.iso.datetime().nullable(),
  lastGenerated: z.iso.datetime().nullable(),
  /** The last day the latest report covers. */
  endDate: z.iso.date().nullable(),
  message: z.string().nullable(),
  /** The latest report's file is there to be shown in its folder. */
  canReveal: z.boolean(),
});
export type WeeklyDigest = z.infer<typeof weeklyDigestSchema>;
