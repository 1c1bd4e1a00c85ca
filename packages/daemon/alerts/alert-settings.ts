import { randomBytes } from 'node:crypto';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { canonicalSiteTimeZone } from '#engine/storage/workspace/site-time-zone.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { AlertSettings, AlertSettingsResult } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Caller } from '../caller.ts';
import { deleteSecret, SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { readSetting, type SettingValue, saveSetting } from '../settings/workspace-settings.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';

type Patch = DaemonInput<'alerts.saveSettings'>;
type Stored = SettingValue<'alerts'>;

/** Whoever saves the address waits for it. */
const LONGEST_LOOK_UP_MS = 5_000;

/** The webhook's address is given by its host alone: the rest often holds a token, and is in the keyring. */
export function alertSettings(control: ControlStore): AlertSettings {
  const stored = readSetting(control, 'alerts');
  return { ...stored, timeZone: stored.timeZone ?? workspaceTimeZone() };
}

/** The settings as the caller may see them. The owner gets the webhook's whole address, to read and change it. */
export async function alertSettingsResult(
  { stores, notifier, secrets }: ServiceContext,
  caller: Caller,
  webhookSecret: string | null = null,
): Promise<AlertSettingsResult> {
  const settings = alertSettings(stores.control);
  if (caller.role === 'owner' && settings.webhook.url !== null) {
    const kept = await secrets.read(SECRETS.alertWebhookAddress).then(
      // After a restore on another computer the keyring has nothing of the webhook.
      (url) => (url === null ? { url, hasSecret: false } : { url }),
      // The other settings can be read and changed while the keyring is locked.
      () => ({ url: null }),
    );
    settings.webhook = { ...settings.webhook, ...kept };
  }
  return { settings, notifier: await notifier.state(), webhookSecret };
}

/** Changes what is given. Answers the webhook's signing secret when a new one was made, for the only time. */
export async function saveAlertSettings(service: ServiceContext, patch: Patch): Promise<string | null> {
  const { control } = service.stores;
  const before = readSetting(control, 'alerts');
  const { webhook } = changed(before, patch);
  const isTurnedOn = webhook.enabled && !before.webhook.enabled;
  // In a workspace that was restored on another computer, the webhook is on and the keyring has nothing of it.
  const isWithout = async () => (await service.secrets.read(SECRETS.alertWebhook)) === null;
  const needsSecret = isTurnedOn || (patch.webhook && webhook.enabled && (await isWithout()));
  const secret = needsSecret || patch.rotateWebhookSecret ? newSecret() : null;
  // The keyring may refuse, and a webhook that is on without an address or a secret could send nothing.
  if (patch.webhook?.url !== undefined) {
    const address = webhookAddress(patch.webhook.url);
    // Nothing would ever be delivered there.
    if (address) await service.http.refusePrivate(address, LONGEST_LOOK_UP_MS);
    await saveAddress(service, address);
  }
  if (secret !== null) await saveSecret(service, SECRETS.alertWebhook, secret);

  // Read again, since others may have saved while the keyring was waited for.
  const after = changed(readSetting(control, 'alerts'), patch);
  if (secret !== null) after.webhook.hasSecret = true;
  saveSetting(control, 'alerts', after);
  service.events.invalidate('triage');
  return secret;
}

async function saveAddress(service: ServiceContext, address: URL | null): Promise<void> {
  if (address) await saveSecret(service, SECRETS.alertWebhookAddress, address.href);
  else await deleteSecret(service, SECRETS.alertWebhookAddress);
}

function changed(before: Stored, patch: Patch): Stored {
  const { desktop, kinds, quietHours, rateLimitPerHour, digest, timeZone, webhook } = patch;
  const url = webhook?.url === undefined ? before.webhook.url : (webhookAddress(webhook.url)?.origin ?? null);
  // A webhook whose address is taken away has nowhere to send.
  const enabled = webhook?.enabled ?? (before.webhook.enabled && url !== null);
  if (enabled && url === null) {
    throw new AppError('invalid_input', "Give the webhook's address to turn it on.", {
      field: 'webhook.url',
    });
  }
  return {
    desktop: { ...before.desktop, ...desktop },
    kinds: { ...before.kinds, ...kinds },
    quietHours: { ...before.quietHours, ...quietHours },
    rateLimitPerHour: rateLimitPerHour ?? before.rateLimitPerHour,
    digest: { ...before.digest, ...digest },
    timeZone: timeZone === undefined ? before.timeZone : chosenZone(timeZone, before),
    webhook: { ...before.webhook, enabled, url },
  };
}

function webhookAddress(typed: string | null): URL | null {
  const address = typed?.trim();
  if (!address) return null;
  const url = URL.parse(address);
  // The window shows the address in the clear, which is no place for a password.
  if (url?.protocol === 'https:' && url.username === '' && url.password === '') return url;
  throw new AppError(
    'invalid_input',
    'The webhook takes an address that begins with https://, without a login in it.',
    { field: 'webhook.url' },
  );
}

/** Null while nobody has chosen one: a form sends back the computer's own, which it was shown. */
function chosenZone(typed: string, before: Stored): string | null {
  const zone = canonicalSiteTimeZone(typed);
  if (before.timeZone === null && zone === canonicalSiteTimeZone(workspaceTimeZone())) return null;
  if (zone !== null) return zone;
  throw new AppError(
    'invalid_input',
    `"${typed}" is not a time zone this computer knows.`,
    { field: 'timeZone' },
    'Name one such as Australia/Sydney.',
  );
}

/** In the form that receivers' libraries for signed webhooks expect. */
function newSecret(): string {
  return `whsec_${randomBytes(32).toString('base64')}`;
}
