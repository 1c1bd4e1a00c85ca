import { z } from 'zod';

/** The spend caps and what is left under them. */
export const spendHeadroomSchema = z.object({
  dayUtc: z.string(),
  monthUtc: z.string(),
  /** Empty when the workspace has no time zone of its own. */
  localTz: z.string(),
  dailySpentMicros: z.number(),
  dailyCapMicros: z.number(),
  dailyRemainingMicros: z.number(),
  runCapMicros: z.number(),
  /** For sites without a cap of their own. */
  defaultMonthlySiteCapMicros: z.number(),
  mtdTotalMicros: z.number(),
  pendingReceiptsCount: z.number(),
  /** Requests that may or may not have been charged. */
  ambiguousTasksCount: z.number(),
});
export type SpendHeadroom = z.infer<typeof spendHeadroomSchema>;
