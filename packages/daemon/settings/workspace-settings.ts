import { z } from 'zod';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { getConfig, setConfig } from '#engine/storage/control/service-config.ts';
import { DEFAULT_DAILY_CAP_MICROS, DEFAULT_RUN_CAP_MICROS } from '#engine/storage/spend/reserve-spend.ts';
import { ALL_ALERT_KINDS_ON } from '#shared/alert-kinds.ts';
import { alertSettingsSchema } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import { alertKindSchema } from '#shared/daemon-registry/outputs/alerts.ts';
import { microsSchema, themeModeSchema } from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';

/** Every setting of the whole workspace: its key, its form, and what holds until something is chosen. */
const SETTINGS = {
  'appearance.theme': setting(themeModeSchema, 'dark'),
  /** A cap of 0 allows no paid checks. */
  'spend.caps': setting(
    z.object({
      runCapMicros: microsSchema,
      dailyCapMicros: microsSchema,
      defaultMonthlySiteCapMicros: microsSchema,
    }),
    {
      runCapMicros: DEFAULT_RUN_CAP_MICROS,
      dailyCapMicros: DEFAULT_DAILY_CAP_MICROS,
      defaultMonthlySiteCapMicros: 2_000_000,
    },
  ),
  /** The id of the owner's own OAuth client. Its secret is in the keyring. */
  'google.client_id': setting(z.string().nullable(), null),
  /** When somebody last signed in to Google, or saved a service account's key. */
  'google.connected_at': setting(z.string().nullable(), null),
  /** Which sign-in Google has ended, by its id in the keyring. */
  'google.ended_sign_in': setting(z.string().nullable(), null),
  /** Who is told of alerts, how and when. Without a time zone, this computer's holds. */
  alerts: setting(
    alertSettingsSchema.extend({
      timeZone: z.string().nullable(),
      // A newer release may know more kinds than there were when this was saved.
      kinds: z
        .partialRecord(alertKindSchema, z.boolean())
        .transform((saved) => ({ ...ALL_ALERT_KINDS_ON, ...saved })),
    }),
    {
      desktop: { enabled: true },
      kinds: ALL_ALERT_KINDS_ON,
      quietHours: { enabled: false, start: '21:00', end: '07:00' },
      rateLimitPerHour: 10,
      digest: { enabled: true, time: '08:00' },
      timeZone: null,
      webhook: { enabled: false, url: null, hasSecret: false },
    },
  ),
};

type Settings = typeof SETTINGS;
export type SettingName = keyof Settings;
export type SettingValue<Name extends SettingName> = Settings[Name]['unset'];

export function readSetting<Name extends SettingName>(control: ControlStore, name: Name): SettingValue<Name> {
  const stored = getConfig(control, name);
  const { form, unset } = SETTINGS[name];
  if (stored === null) return unset;
  const read = form.safeParse(parseJson(stored));
  // Falling back on the default could raise a spend cap that the owner had lowered.
  if (!read.success) {
    throw new AppError('storage_unavailable', 'A saved setting of the workspace is damaged.', {
      setting: name,
    });
  }
  return read.data;
}

export function saveSetting<Name extends SettingName>(
  control: ControlStore,
  name: Name,
  value: SettingValue<Name>,
): void {
  setConfig(control, name, JSON.stringify(value));
}

function setting<Form extends z.ZodType>(form: Form, unset: z.output<Form>) {
  return { form, unset };
}
