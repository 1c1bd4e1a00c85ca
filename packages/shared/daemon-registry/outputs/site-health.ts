/*
 * Describes the health report of one site as Zod schemas and infers the exported types from them,
 * so the run-time check and the static type change together. A report carries one overall state,
 * its checks and its problems, with states and check keys taken from the inbox vocabulary.
 */
import { z } from 'zod';
import { SITE_HEALTH_CHECK_KEYS, SITE_HEALTH_STATES } from '../../inbox/inbox-vocabulary.ts';
import { nullableString } from './building-blocks.ts';
import { inboxTargetSchema, triageItemSchema, triageSeveritySchema } from './inbox.ts';

export const siteHealthStateSchema = z.enum(SITE_HEALTH_STATES);

/**
 * `paused` may be left out, but a key that is present with the value undefined does not pass.
 */
export const siteHealthCheckSchema = z.object({
  key: z.enum(SITE_HEALTH_CHECK_KEYS),
  label: z.string(),
  /** Only a check can be off, never the whole site. */
  state: z.enum([...SITE_HEALTH_STATES, 'off']),
  detail: z.string(),
  lastSuccessAt: nullableString,
  lastAttemptAt: nullableString,
  /** The last day there is data for. */
  dataThrough: nullableString,
  target: inboxTargetSchema.nullable(),
  paused: z.boolean().exactOptional(),
});
export type SiteHealthCheck = z.infer<typeof siteHealthCheckSchema>;

/**
 * `kind` is read off the triage item's own shape, so both accept the same kinds.
 */
export const siteHealthProblemSchema = z.object({
  key: z.string(),
  kind: triageItemSchema.shape.kind,
  label: z.string(),
  title: z.string(),
  detail: z.string(),
  severity: triageSeveritySchema,
  focus: nullableString,
});
export type SiteHealthProblem = z.infer<typeof siteHealthProblemSchema>;

/** Whether a site answers and its data keeps coming in. */
export const siteHealthSchema = z.object({
  siteUid: z.string(),
  slug: z.string(),
  name: z.string(),
  state: siteHealthStateSchema,
  reason: z.string(),
  checkedAt: nullableString,
  checks: z.array(siteHealthCheckSchema),
  problems: z.array(siteHealthProblemSchema),
});
export type SiteHealth = z.infer<typeof siteHealthSchema>;
