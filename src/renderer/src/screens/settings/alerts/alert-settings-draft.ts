import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { AlertSettings } from '#shared/daemon-registry/outputs/alert-delivery.ts';

/** What every change and every test of the webhook is done to, so that there is one at a time. */
export const ALERT_SETTINGS = 'alert settings';

/** The settings as they stand in the forms. */
export interface AlertSettingsDraft extends Omit<AlertSettings, 'rateLimitPerHour'> {
  /** As it was typed */
  rateLimitPerHour: string;
}

export interface AlertFormProps {
  draft: AlertSettingsDraft;
  onChange: (typed: Partial<AlertSettingsDraft>) => void;
  /** `done` is what to tell once it is saved. */
  onSave: (patch: BridgeInput<'alerts.saveSettings'>, done: string) => void;
}

export function toDraft(settings: AlertSettings): AlertSettingsDraft {
  return { ...settings, rateLimitPerHour: String(settings.rateLimitPerHour) };
}
