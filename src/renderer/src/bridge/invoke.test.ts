/*
 * Checks what `invoke` makes of the bridge's answers: the error it throws, the words in it, and
 * what the whole window learns about the connection. The connection outlives a test, so each one
 * starts online.
 */
import { beforeEach, expect, test } from 'vitest';
import { AppError } from '#shared/errors/app-error.ts';
import { serviceAway, standInBridge } from '#test/support/stand-in-bridge.ts';
import { getConnection, OFFLINE_ACTION_FAILED, reportOnline } from './connection.ts';
import { invoke } from './invoke.ts';

beforeEach(reportOnline);

test('a failure keeps its words, its next step and its details', async () => {
  const taken = new AppError(
    'conflict',
    'A site with that domain already exists.',
    { field: 'domain' },
    'Go on.',
  );
  standInBridge(() => {
    throw taken;
  });
  await expect(invoke('settings.get')).rejects.toMatchObject({
    name: 'BridgeError',
    call: 'settings.get',
    code: 'conflict',
    message: taken.message,
    details: { field: 'domain' },
    next: 'Go on.',
    offline: false,
  });
  // A conflict is an answer from a service that is there, so the connection stays as it was.
  expect(getConnection().phase).toBe('online');
});

test.each([
  [serviceAway, 'offline'],
  [new AppError('maintenance', 'The service is starting.'), 'starting'],
])('a service that is away is told to the whole window: %s', async (failure, phase) => {
  standInBridge(() => {
    throw failure;
  });
  await expect(invoke('settings.get')).rejects.toMatchObject({
    message: OFFLINE_ACTION_FAILED,
    offline: true,
  });
  // The window keeps the service's own message, while the thrown error carries the general
  // sentence.
  expect(getConnection()).toMatchObject({ phase, message: failure.message });
});

// A sentence with a capital and a full stop stands without its field. Otherwise the last part of
// the path that isn't a number names it: `places.0.jobDate` gives "Job date". The two
// `service_terms` entries end up as the same sentence, which is shown once. The last message
// doesn't begin with the call's name and stays whole.
test.each([
  ['settings.get: days: At most 540 days. Choose fewer.', 'At most 540 days. Choose fewer.'],
  [
    'settings.get: places.0.jobDate: it has to have at least 4 characters; days: it is missing',
    'Job date: it has to have at least 4 characters. Days: it is missing.',
  ],
  [
    'settings.get: service_terms.0: it has to have at most 120 characters; service_terms.4: it has to have at most 120 characters',
    'Service terms: it has to have at most 120 characters.',
  ],
  ['Note: this is taken.', 'Note: this is taken.'],
])('%j is shown as %j', async (message, shown) => {
  standInBridge(() => {
    throw new AppError('invalid_input', message);
  });
  await expect(invoke('settings.get')).rejects.toMatchObject({ message: shown });
});

test('only the status of the application brings the window back', async () => {
  // Without a `daemonState`, the phase follows from `daemonConnected`, here offline.
  let status: object = { daemonConnected: false, errorMessage: 'It stopped.' };
  const { asked } = standInBridge(() => status);
  await invoke('app.status');
  expect(asked).toEqual([['app.status', {}]]);
  expect(getConnection()).toMatchObject({ phase: 'offline', message: 'It stopped.' });
  // This call succeeds, yet a good answer to anything but `app.status` leaves the connection
  // alone.
  await invoke('settings.get');
  expect(getConnection().phase).toBe('offline');
  status = { daemonConnected: true, daemonState: 'online', errorMessage: null };
  await invoke('app.status');
  expect(getConnection()).toEqual({ phase: 'online', message: null, since: null });
});
