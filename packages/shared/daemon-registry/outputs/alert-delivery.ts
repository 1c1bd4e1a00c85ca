import { z } from 'zod';
import { intSchema, nonNegativeIntSchema, positiveIntSchema } from '../primitives.ts';
import { alertKindSchema } from './alerts.ts';
import { nullableString } from './building-blocks.ts';

/** Whether this computer can show desktop notifications. */
export const notifierStateSchema = z.enum([
  'available',
  'unconfirmed',
  'no_session_bus',
  'no_notification_service',
  'turned_off',
  'unsupported',
  'unknown',
]);
export type NotifierState = z.infer<typeof notifierStateSchema>;

export const alertSettingsSchema = z.object({
  desktop: z.object({ enabled: z.boolean() }),
  /** A switch for every kind of alert. */
  kinds: z.record(alertKindSchema, z.boolean()),
  quietHours: z.object({ enabled: z.boolean(), start: z.string(), end: z.string() }),
  rateLimitPerHour: positiveIntSchema,
  digest: z.object({ enabled: z.boolean(), time: z.string() }),
  timeZone: z.string(),
  webhook: z.object({ enabled: z.boolean(), url: nullableString, hasSecret: z.boolean() }),
});
export type AlertSettings = z.infer<typeof alertSettingsSchema>;

export const alertSettingsResultSchema = z.object({
  settings: alertSettingsSchema,
  notifier: notifierStateSchema,
  /** The secret that signs the webhook's calls, only in the answer that created it. */
  webhookSecret: nullableString,
});
export type AlertSettingsResult = z.infer<typeof alertSettingsResultSchema>;

export const webhookTestSchema = z.object({
  delivered: z.boolean(),
  /** The HTTP status of the last answer. */
  status: intSchema.nullable(),
  attempts: nonNegativeIntSchema,
  reason: nullableString,
  jobId: nullableString,
});
export type WebhookTest = z.infer<typeof webhookTestSchema>;

export const desktopTestSchema = z.object({
  outcome: z.enum(['sent', 'turned_off', 'not_supported', 'failed']),
  reason: nullableString,
  /** Whether the operating system lets notifications through. */
  allowed: z.boolean().nullable(),
  /** The name under which the operating system shows them. */
  shownAs: nullableString,
  notifier: notifierStateSchema,
  desktopEnabled: z.boolean(),
});
export type DesktopTest = z.infer<typeof desktopTestSchema>;
