import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { readOfferAnswer, writeOfferAnswer } from '#engine/daemon/login-service/offer-answer.ts';
import { unavailableStatus } from '#engine/daemon/login-service/service-manager.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { maybeOfferBackgroundService, type OfferOptions } from './offer-background-service.ts';

const OFF = { ...unavailableStatus('systemd', ''), reason: null, available: true, installed: true };
const ON = { ...OFF, enabled: true };

/** An owner who says yes to whatever is asked. */
function computer(more: Partial<OfferOptions> = {}) {
  const prefsFile = join(temporaryFolder(), 'window/background-service.json');
  const options = {
    prefsFile,
    query: vi.fn(async () => OFF),
    whenWindowReady: async () => true,
    ask: vi.fn(async () => true),
    enable: vi.fn(async () => {
      // Should the application end now, the answer stands.
      expect(readOfferAnswer(prefsFile)).toBe('accepted');
      return { ok: true };
    }),
    deferToSetup: async () => false,
    ...more,
  };
  return { ...options, offer: () => maybeOfferBackgroundService(options) };
}

test('the owner is asked once, and again only when the service has vanished', async () => {
  const { offer, query, ask, enable, prefsFile } = computer();
  expect(await offer()).toEqual({ outcome: 'enabled' });
  vi.mocked(query).mockResolvedValue(ON);
  expect(await offer()).toEqual({ outcome: 'already-asked' });
  vi.mocked(query).mockResolvedValue(OFF);
  vi.mocked(ask).mockResolvedValue(false);
  expect(await offer()).toEqual({ outcome: 'declined', again: true });
  expect(vi.mocked(ask).mock.calls).toEqual([[false], [true]]);
  expect(readOfferAnswer(prefsFile)).toBe('declined');
  expect(await offer()).toEqual({ outcome: 'already-asked' });
  expect(ask).toHaveBeenCalledTimes(2);
  expect(enable).toHaveBeenCalledTimes(1);
});

test.each<[string, Partial<OfferOptions>]>([
  ['deferred-to-setup', { deferToSetup: async () => true }],
  ['systemd-unavailable', { query: () => Promise.reject(new Error('no bus')) }],
  ['not-installed', { query: async () => ({ ...OFF, installed: false }) }],
  ['already-enabled', { query: async () => ON }],
  ['window-closed', { whenWindowReady: async () => false }],
])('%s: nobody is asked, and a later launch may ask', async (outcome, options) => {
  const { offer, ask, prefsFile } = computer(options);
  expect(await offer()).toEqual({ outcome });
  expect(ask).not.toHaveBeenCalled();
  expect(readOfferAnswer(prefsFile)).toBeNull();
});

test('an answer given in the window meanwhile counts', async () => {
  const { offer, ask, prefsFile } = computer({
    whenWindowReady: async () => {
      writeOfferAnswer(prefsFile, 'declined');
      return true;
    },
  });
  expect(await offer()).toEqual({ outcome: 'already-asked' });
  expect(ask).not.toHaveBeenCalled();
});

test('the setup guide leaves it to this question to bring a vanished service back', async () => {
  const { offer, prefsFile } = computer({
    deferToSetup: async () => true,
    enable: async () => ({ ok: false, error: null }),
  });
  writeOfferAnswer(prefsFile, 'accepted');
  expect(await offer()).toEqual({ outcome: 'enable-failed', again: true, error: 'Unknown error.' });
  expect(readOfferAnswer(prefsFile)).toBe('accepted');
});

test.each([
  '',
  '[]',
  'null',
  '{}',
  '{"systemdOffer":"accepted"}',
  '{"systemdOffer":{"answer":"yes","answeredAt":""}}',
  '{"systemdOffer":{"answer":"declined","answeredAt":7}}',
])('%j counts as never answered', (text) => {
  const file = join(temporaryFolder(), 'answer.json');
  writeFileSync(file, text);
  expect(readOfferAnswer(file)).toBeNull();
});
