import { z } from 'zod';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  intSchema,
  microsSchema,
  nonNegativeIntSchema,
  positiveIntSchema,
} from '#shared/daemon-registry/primitives.ts';

/** The service's figures of what was spent on paid checks, and of the caps. */
export const spendHeadroomSchema = z.object({
  dayUtc: z.string(),
  monthUtc: z.string(),
  localTz: z.string(),
  runCapMicros: microsSchema,
  dailyCapMicros: microsSchema,
  dailySpentMicros: microsSchema,
  dailyRemainingMicros: microsSchema,
  /** For sites without a cap of their own. */
  monthlyDefaultCapMicros: microsSchema,
  monthSpentMicros: microsSchema,
  /** Paid requests still waiting for their answer. */
  pendingReceiptsCount: nonNegativeIntSchema,
});
export type SpendHeadroom = z.infer<typeof spendHeadroomSchema>;

/** How the application's link to the service stands, as every screen shows it. */
export const connectionStateSchema = z.enum(['online', 'starting', 'offline', 'restoring']);
export type ConnectionState = z.infer<typeof connectionStateSchema>;

/** Filled whether or not the service answers: what only the service knows is then null. */
export const appStatusSchema = z.object({
  appVersion: z.string(),
  daemonConnected: z.boolean(),
  /** The service runs on from before an update. */
  daemonOutdated: z.boolean(),
  /** The application was open during an update, and the service has been started anew since. */
  daemonNewer: z.boolean(),
  /** This run of the application started the service. */
  daemonManagedByApp: z.boolean(),
  daemonPid: intSchema.nullable(),
  socketPath: z.string(),
  dataDir: z.string(),
  /** While the service is away, the port it is expected on. */
  mcpPort: positiveIntSchema.nullable(),
  mcpRunning: z.boolean(),
  secretStoreStatus: z.enum(['unlocked', 'locked', 'unavailable', 'unknown']),
  activeRunsCount: nonNegativeIntSchema.nullable(),
  siteCount: nonNegativeIntSchema.nullable(),
  spend: spendHeadroomSchema.nullable(),
  /** Why the service did not answer. */
  errorMessage: nullableString.exactOptional(),
  daemonState: connectionStateSchema.exactOptional(),
});
export type AppStatus = z.infer<typeof appStatusSchema>;
