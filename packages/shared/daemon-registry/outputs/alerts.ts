import { z } from 'zod';
import { ALERT_DETECTORS, ALERT_KINDS } from '../../alert-kinds.ts';
import { intSchema, jsonRecordSchema, nonNegativeIntSchema, positiveIntSchema } from '../primitives.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';
import { inboxTargetSchema } from './inbox.ts';

export const alertKindSchema = z.enum(ALERT_KINDS);
export const alertDetectorSchema = z.enum(ALERT_DETECTORS);
/** One level more than the Inbox has. */
export const alertSeveritySchema = z.enum(['high', 'medium', 'low', 'info']);
export type AlertSeverity = z.infer<typeof alertSeveritySchema>;

export const alertRecordSchema = z.object({
  key: z.string(),
  /** The key of the alert's entry in the Inbox. */
  inboxKey: z.string(),
  siteUid: z.string(),
  siteSlug: nullableString,
  siteName: nullableString,
  kind: alertKindSchema,
  detector: alertDetectorSchema,
  severity: alertSeveritySchema,
  state: z.enum(['open', 'cleared']),
  firstSeenAt: z.string(),
  lastSeenAt: z.string(),
  openedAt: z.string(),
  clearedAt: nullableString,
  /** How many times it has opened. */
  occurrence: positiveIntSchema,
  summary: z.string(),
  evidence: jsonRecordSchema,
  target: inboxTargetSchema,
});
export type AlertRecord = z.infer<typeof alertRecordSchema>;

/** Whether a detector could look at a site, and what it saw without raising an alert. */
export const detectorStatusSchema = z.object({
  siteUid: z.string(),
  detector: alertDetectorSchema,
  label: z.string(),
  status: z.enum(['ran', 'cannot_run', 'failed', 'never']),
  reason: nullableString,
  text: z.string(),
  evaluatedAt: nullableString,
  ranAt: nullableString,
  quiet: z.array(z.object({ code: z.string(), subject: nullableString, data: jsonRecordSchema })),
  openAlerts: nonNegativeIntSchema,
});
export type DetectorStatus = z.infer<typeof detectorStatusSchema>;

export const alertEventRecordSchema = z.object({
  id: intSchema,
  siteUid: z.string(),
  siteName: nullableString,
  alertKey: z.string(),
  kind: alertKindSchema,
  event: z.enum(['opened', 'worsened', 'cleared', 'returned', 'recovered']),
  severity: alertSeveritySchema,
  occurrence: intSchema,
  at: z.string(),
  summary: z.string(),
  data: jsonRecordSchema,
});
export type AlertEventRecord = z.infer<typeof alertEventRecordSchema>;

/** One look at whether a site answers. */
export const uptimeCheckSchema = z.object({
  siteUid: z.string(),
  checkedAt: z.string(),
  outcome: z.string(),
  httpStatus: intSchema.nullable(),
  elapsedMs: nullableNumber,
  /** The first check after the computer slept. */
  afterWake: z.boolean(),
});

export const siteCertificateSchema = z.object({
  siteUid: z.string(),
  host: z.string(),
  notBefore: nullableString,
  notAfter: z.string(),
  issuer: nullableString,
  lastSeenAt: z.string(),
});

export const alertListSchema = z.object({
  alerts: z.array(alertRecordSchema),
  detectors: z.array(detectorStatusSchema),
  events: z.array(alertEventRecordSchema),
  checks: z.array(uptimeCheckSchema),
  certificates: z.array(siteCertificateSchema),
});
export type AlertList = z.infer<typeof alertListSchema>;

export const digestItemSchema = z.object({
  key: z.string(),
  siteUid: z.string(),
  siteName: nullableString,
  kind: alertKindSchema,
  label: z.string(),
  severity: alertSeveritySchema,
  summary: z.string(),
  at: z.string(),
  target: inboxTargetSchema,
});
export type DigestItem = z.infer<typeof digestItemSchema>;

/** What happened to alerts in a span of time. */
export const digestSummarySchema = z.object({
  since: z.string(),
  until: z.string(),
  opened: z.array(digestItemSchema),
  worsened: z.array(digestItemSchema),
  cleared: z.array(digestItemSchema),
  needsDecision: z.array(digestItemSchema),
  empty: z.boolean(),
  headline: z.string(),
});
export type DigestSummary = z.infer<typeof digestSummarySchema>;
