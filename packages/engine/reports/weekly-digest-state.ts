import { z } from 'zod';

const sha256 = z.string().regex(/^[0-9a-f]{64}$/);

/** What the service remembers of a site's weekly reports. */
export const weeklyDigestStateSchema = z.strictObject({
  /** The first Monday after the owner turned the reports on: none is made for an earlier one. */
  firstMonday: z.iso.date().nullable(),
  last: z
    .strictObject({
      monday: z.iso.date(),
      generated: z.iso.datetime(),
      /** The last day it covers. */
      end: z.iso.date(),
      /** Identifies what it covered, as `hash` does its content. */
      scope: sha256,
      hash: sha256,
    })
    .nullable(),
  /** A report still owed. */
  retry: z
    .strictObject({
      monday: z.iso.date(),
      after: z.iso.datetime(),
      reason: z.enum(['waiting', 'failed']),
    })
    .nullable(),
});
export type WeeklyDigestState = z.infer<typeof weeklyDigestStateSchema>;
