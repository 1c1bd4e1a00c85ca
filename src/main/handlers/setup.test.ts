/*
 * Tests the setup handlers over a file host in a temporary folder and a fake login service. setUp
 * takes the service's status, an optional failure message and whether this copy may switch the
 * service. Switching changes one status object that the fake manager also reports, so a later read
 * sees the change. The cases cover saved progress, switching, a failed switch, a missing service
 * and one that may only be read.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { newSetupProgress } from '#bridge/setup-progress.ts';
import {
  type ServiceManager,
  type ServiceStatusReport,
  unavailableStatus,
} from '#engine/daemon/login-service/service-manager.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { fileSetupHost } from '../setup/setup-host.ts';
import { setupHandlers } from './setup.ts';

/**
 * enabled is not overridden here, and the switching test relies on it starting out false.
 */
const INSTALLED: ServiceStatusReport = {
  ...unavailableStatus('systemd', ''),
  reason: null,
  available: true,
  installed: true,
};

/** The calls over a login service that stands as `status` says, and over the files of one installation. */
function setUp(
  status: Partial<ServiceStatusReport> | Error | null = {},
  problem: string | null = null,
  maySwitch = true,
) {
  const userDataDir = join(temporaryFolder(), 'window');
  // One object serves each setUp: turn changes it and status returns it. A null or an Error adds
  // nothing useful to it; those two cases are played out by loginService and status below.
  const now = { ...INSTALLED, ...status };
  const manager = {
    kind: 'systemd',
    displayName: 'systemd user units',
    status: async () => {
      if (status instanceof Error) throw status;
      return now;
    },
  } as ServiceManager;
  const turn = async (enabled: boolean) => {
    // The throw comes before the change, so a status read after a failure still shows the old
    // state.
    if (problem) throw new Error(problem);
    now.enabled = enabled;
    return { ok: true, error: null };
  };
  const host = fileSetupHost({
    userDataDir,
    // Null stands for having no manager at all, whereas an Error gives a manager whose status call
    // rejects.
    loginService: () => (status ? manager : null),
    maySwitchService: () => maySwitch,
    enableService: () => turn(true),
    disableService: () => turn(false),
  });
  return { calls: setupHandlers(host), progressFile: join(userDataDir, 'first-run.json'), userDataDir };
}

test('the guide finds where it was, and a broken file costs no more than that', async () => {
  const { calls, progressFile } = setUp();
  expect(await calls['setup.state']()).toEqual({ progress: null });
  const progress = newSetupProgress('2026-12-09T01:02:03.000Z');
  expect(await calls['setup.save']({ progress })).toEqual({ progress });
  // The mask drops the file type bits and leaves the permissions; 0o600 lets only the owner read
  // and write.
  expect(statSync(progressFile).mode & 0o777).toBe(0o600);
  expect(readFileSync(progressFile, 'utf8')).toBe(`${JSON.stringify(progress, null, 2)}\n`);
  expect(await calls['setup.state']()).toEqual({ progress });
  // The text breaks off inside a key, so it can't be parsed. The guide must then start as if no
  // file existed, not fail.
  writeFileSync(progressFile, '{"version": 1, "sta');
  expect(await calls['setup.state']()).toEqual({ progress: null });
});

test('the login service is turned on and off, and the owner’s last word is kept', async () => {
  const { calls } = setUp();
  expect(await calls['service.status']()).toMatchObject({
    applies: true,
    enabled: false,
    offerAnswer: null,
    copy: { acceptLabel: 'Use systemd' },
  });
  // The status in the answer is read after the switch, so the new state and the kept answer are
  // checked together.
  expect(await calls['service.enable']()).toMatchObject({
    ok: true,
    error: null,
    status: { enabled: true, offerAnswer: 'accepted' },
  });
  expect(await calls['service.disable']()).toMatchObject({
    ok: true,
    status: { enabled: false, offerAnswer: 'declined' },
  });
});

test('a failure to turn it on is told, and the answer stands', async () => {
  const { calls } = setUp({}, 'No bus.');
  // The answer is written before the switch is tried, which is why "accepted" stands beside
  // enabled false.
  expect(await calls['service.enable']()).toMatchObject({
    ok: false,
    error: 'No bus.',
    status: { enabled: false, offerAnswer: 'accepted' },
  });
});

// Each row pairs a service state with text its refusal must contain: no manager, a failing status
// call, not installed, and unavailable with a reason of its own.
test.each<[Parameters<typeof setUp>[0], string]>([
  [null, 'This copy of the app cannot add a login service'],
  [new Error('No bus.'), 'The systemd user units could not be checked: No bus.'],
  [{ installed: false }, 'The systemd user units are not installed.'],
  [{ available: false, reason: 'systemctl is missing.' }, 'systemctl is missing.'],
])('where there is no login service, the reason is told and nothing is written', async (status, reason) => {
  const { calls } = setUp(status);
  const refusal = {
    ok: false,
    error: expect.stringContaining(reason),
    status: { applies: false, offerAnswer: null },
  };
  // Both handlers return before writing an answer when the service doesn't apply, so offerAnswer
  // must still be null after each.
  expect(await calls['service.enable']()).toMatchObject(refusal);
  expect(await calls['service.disable']()).toMatchObject(refusal);
});

test.each([false, true])(
  'what only the command line may change is read all the same: on is %s',
  async (enabled) => {
    // The last argument forbids switching although the service is installable, so applies must be
    // false while enabled is still reported as it stands.
    const { calls } = setUp({ installed: enabled, enabled, installable: true }, null, false);
    const status = { applies: false, available: true, enabled, offerAnswer: null };
    expect(await calls['service.status']()).toMatchObject(status);
    // The refusal carries the same status as before, which shows that nothing was switched or
    // recorded.
    expect(await calls['service.enable']()).toMatchObject({
      ok: false,
      error: expect.stringContaining('This copy of the app cannot add a login service'),
      status,
    });
  },
);
