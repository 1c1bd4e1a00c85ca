import { alertDigest } from '../alerts/alert-digest.ts';
import { alertSettingsResult, saveAlertSettings } from '../alerts/alert-settings.ts';
import { testDesktop, testWebhook } from '../alerts/deliveries/test-delivery.ts';
import { listAlerts } from '../alerts/list-alerts.ts';
import type { Handlers } from '../server/handler.ts';

export const alertHandlers = {
  'alerts.list': (input, { stores }) => listAlerts(stores.workspace, input),
  'alerts.settings': (_input, service, caller) => alertSettingsResult(service, caller),
  'alerts.saveSettings': async (patch, service, caller) =>
    alertSettingsResult(service, caller, await saveAlertSettings(service, patch)),
  'alerts.testWebhook': (_input, service) => testWebhook(service),
  'alerts.testDesktop': (_input, service) => testDesktop(service),
  'alerts.digest': (input, service) => alertDigest(service, input?.since),
} satisfies Partial<Handlers>;
