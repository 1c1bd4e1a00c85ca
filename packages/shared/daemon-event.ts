import { z } from 'zod';
import { jobStateSchema } from './daemon-registry/primitives.ts';

/** What can have changed, as far as a screen needs to know to read again. */
export const invalidationDomainSchema = z.enum([
  'triage',
  'timeline',
  'ranks',
  'work_orders',
  'spend',
  'runs',
  'sites',
  'activity',
  'visibility',
  'policy',
]);
export type InvalidationDomain = z.infer<typeof invalidationDomainSchema>;

/** A notice the service pushes without being asked. */
export const daemonEventSchema = z.object({
  type: z.enum(['invalidate', 'job', 'open']),
  domain: invalidationDomainSchema.exactOptional(),
  /** Absent when the change isn't tied to one site. */
  siteUid: z.string().exactOptional(),
  id: z.string().exactOptional(),
  jobId: z.string().exactOptional(),
  jobKind: z.string().exactOptional(),
  state: jobStateSchema.exactOptional(),
  stage: z.string().exactOptional(),
  progress: z.number().min(0).max(1).exactOptional(),
  ts: z.string(),
  /** The place in the window that a clicked notification opens. */
  target: z.string().max(2048).exactOptional(),
});
export type DaemonEvent = z.infer<typeof daemonEventSchema>;
