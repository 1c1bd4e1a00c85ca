import { z } from 'zod';
import { themeModeSchema } from '../primitives.ts';
import { nullableString } from './building-blocks.ts';
import { triageCountsSchema } from './inbox.ts';
import { jobViewSchema } from './jobs.ts';
import { authStatusSchema } from './sign-ins.ts';
import { spendHeadroomSchema } from './spend.ts';

export const daemonPingSchema = z.object({
  ok: z.literal(true),
  pid: z.number(),
  version: z.string(),
  /** Null for one that runs from its sources. The first services didn't tell. */
  build: nullableString.exactOptional(),
  startedAt: z.string(),
  /** Null while the agents' endpoint is not listening. */
  mcpAddress: nullableString,
  socketPath: z.string(),
});
export type DaemonPing = z.infer<typeof daemonPingSchema>;

export const daemonStatusSchema = z.object({
  ok: z.literal(true),
  pid: z.number(),
  version: z.string(),
  startedAt: z.string(),
  uptimeMs: z.number(),
  dataDir: z.string(),
  socketPath: z.string(),
  /** Null while the agents' endpoint is not listening; the port is the one it is meant to have. */
  mcpAddress: nullableString,
  mcpPort: z.number(),
  activeJobs: z.array(jobViewSchema),
  triageCounts: triageCountsSchema,
  siteCount: z.number(),
  spend: spendHeadroomSchema,
  auth: authStatusSchema,
  runtime: z
    .object({
      /** What started the service; null when somebody ran it by hand. */
      launchedBy: nullableString,
      /** How often the service looks for due work. */
      scheduler: z.object({ intervalMs: z.number() }).exactOptional(),
    })
    .exactOptional(),
});
export type DaemonStatus = z.infer<typeof daemonStatusSchema>;

/** The settings of the workspace, with the spend caps and sign-ins that go with them. */
export const appSettingsSchema = z.object({
  dataDir: z.string(),
  socketPath: z.string(),
  mcpPort: z.number(),
  mcpAddress: nullableString,
  localTz: z.string(),
  theme: themeModeSchema.exactOptional(),
  spend: spendHeadroomSchema,
  auth: authStatusSchema,
});
export type AppSettings = z.infer<typeof appSettingsSchema>;
