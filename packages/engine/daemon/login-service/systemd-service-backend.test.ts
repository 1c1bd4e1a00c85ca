/*
 * Runs the systemd backend and its user manager against a small imitation of `systemctl` and
 * `loginctl`, with real unit files in a temporary folder. The imitation knows only the files
 * present at its last `daemon-reload`, so a missing reload shows up as a failed enable or a stale
 * status. The tests cover a full life cycle, a foreign unit file, an unreachable systemd and the
 * hint about lingering.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { recordedRunner } from '#test/support/recorded-runner.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import type { CommandResult } from './command-runner.ts';
import { LINGER_HINT, SystemdServiceBackend } from './systemd-service-backend.ts';
import { SystemdUserServiceManager } from './systemd-user-service-manager.ts';

const SERVE = 'drumel-serve.service';
const RUN_DUE = 'drumel-run-due.service';
const TIMER = 'drumel-run-due.timer';
const program = { command: '/usr/bin/drumel', argv: [] };

/** A systemd that knows the unit files it saw at its last reload. */
function systemd({ linger = 'no' } = {}) {
  // The equals sign in the folder's name ends up in `FragmentPath=`, so a parser that splits at
  // each one would lose part of the path. The folder doesn't exist yet; enabling has to create it.
  const unitDir = join(temporaryFolder(), 'a=b', 'user');
  // Changed by `daemon-reload` alone, while `enabled` and `running` follow the enable and disable
  // commands.
  let loaded: string[] = [];
  const enabled = new Set<string>();
  const running = new Set<string>();
  const tools = recordedRunner((program, args): Partial<CommandResult> => {
    if (program === 'loginctl') return { stdout: `${linger}\n` };
    // Drops the leading `--user`, so the verb comes first.
    const [verb, ...rest] = args.slice(1);
    const units = rest.filter((arg) => !arg.startsWith('--'));
    // Without `--now` a unit changes only whether it is enabled, not whether it runs.
    const now = rest.includes('--now');
    switch (verb) {
      case 'daemon-reload':
        loaded = readdirSync(unitDir);
        return {};
      case 'show':
        return { stdout: show(units[0]!) };
      case 'enable':
        for (const unit of units) {
          // Fails as systemd does for a file it hasn't read yet, which is what makes the order of
          // write, reload and enable matter.
          if (!loaded.includes(unit)) return { code: 1, stderr: `Unit file ${unit} does not exist.\n` };
          enabled.add(unit);
          if (now) running.add(unit);
        }
        return {};
      case 'disable':
        for (const unit of units) {
          enabled.delete(unit);
          if (now) running.delete(unit);
        }
        return {};
      default:
        // A verb that isn't imitated fails, so an unexpected command doesn't pass unnoticed.
        return { code: 1, stderr: `Unknown command verb ${verb}.` };
    }
  });
  // The answer for an unknown unit is untidy on purpose: carriage returns, a line with nothing but
  // `=`, and empty values must not upset the parser. An inactive unit has an empty `SubState`,
  // which is why its entry below reads `inactive` without brackets.
  const show = (unit: string) =>
    loaded.includes(unit)
      ? `LoadState=loaded\nActiveState=${running.has(unit) ? 'active' : 'inactive'}\nSubState=${running.has(unit) ? 'running' : ''}\n` +
        `UnitFileState=${enabled.has(unit) ? 'enabled' : 'disabled'}\nFragmentPath=${unitDir}/${unit}\n`
      : 'LoadState=not-found\r\nActiveState=inactive\r\nSubState=dead\r\n=\nUnitFileState=\r\nFragmentPath=\n';
  // The platform is fixed, so the tests don't depend on the system they run on.
  const units = new SystemdUserServiceManager({
    runner: tools.runner,
    platform: 'linux',
    userName: 'kim',
    unitDir,
  });
  return { backend: new SystemdServiceBackend(units), unitDir, commands: tools.commands };
}

test('units are written, enabled, switched off and removed', async () => {
  const { backend, unitDir } = systemd();
  expect(await backend.status()).toMatchObject({ available: true, installed: false, enabled: false });

  const on = await backend.enable({ program });
  expect(on).toEqual({
    ok: true,
    error: null,
    steps: [
      `Wrote 3 unit files to ${unitDir}`,
      'systemctl --user daemon-reload',
      `systemctl --user enable --now ${SERVE} ${TIMER}`,
    ],
    wroteUnitFiles: [SERVE, RUN_DUE, TIMER].map((unit) => join(unitDir, unit)),
  });
  // The daily service itself stays disabled, since only its timer is enabled. The report still
  // counts as enabled and active.
  const status = await backend.status();
  expect(status).toMatchObject({ installed: true, enabled: true, active: true, installable: false });
  expect(status.entries).toEqual([
    { name: SERVE, state: 'enabled · active (running)', path: join(unitDir, SERVE) },
    { name: RUN_DUE, state: 'disabled · inactive', path: join(unitDir, RUN_DUE) },
    { name: TIMER, state: 'enabled · active (running)', path: join(unitDir, TIMER) },
    { name: 'linger', state: 'disabled', path: null },
  ]);

  // Without `removeGenerated` the files stay, so the next status is still installed.
  expect((await backend.disable()).steps).toEqual([`systemctl --user disable --now ${SERVE} ${TIMER}`]);
  expect(await backend.status()).toMatchObject({ installed: true, enabled: false, active: false });
  // The units are there, so turning them on again writes nothing.
  expect(await backend.enable({ program, start: false })).toMatchObject({
    steps: [`systemctl --user enable ${SERVE} ${TIMER}`],
    wroteUnitFiles: [],
  });

  // After a checkout was moved they name a program that is gone.
  const moved = { command: '/new/node /new/cli.js', argv: ['/new/node', '/new/cli.js'] };
  // Only the two service files are rewritten for the moved program; the timer's text stays the
  // same and is not listed.
  expect(await backend.enable({ program: moved })).toMatchObject({
    ok: true,
    wroteUnitFiles: [join(unitDir, SERVE), join(unitDir, RUN_DUE)],
  });
  // Each path in `argv` becomes a condition, so systemd skips the service when the runtime or the
  // script is gone.
  expect(readFileSync(join(unitDir, SERVE), 'utf8').split('\n')).toEqual(
    expect.arrayContaining([
      'ConditionPathExists=/new/node',
      'ConditionPathExists=/new/cli.js',
      'ExecStart=/new/node /new/cli.js serve --launched-by systemd',
    ]),
  );
  // The files now name the moved program, so the first one counts as outdated and the second does
  // not.
  expect([backend.isOutdated(program), backend.isOutdated(moved)]).toEqual([true, false]);

  // Replaces the timer with text that lacks the marker. Of three files only two are then removed,
  // and this one stays.
  writeFileSync(join(unitDir, TIMER), '[Timer]\n');
  expect((await backend.disable({ removeGenerated: true })).steps).toEqual([
    `systemctl --user disable --now ${SERVE} ${TIMER}`,
    `Removed 2 generated unit files from ${unitDir}`,
  ]);
  expect(readdirSync(unitDir)).toEqual([TIMER]);
  // The imitation forgets a unit only at a reload, so this also shows that removing the files was
  // followed by one.
  expect((await backend.status()).entries[0]).toEqual({ name: SERVE, state: 'not-found', path: null });
  // The foreign timer is still in the folder, yet that alone doesn't count as an installation.
  expect((await backend.disable({ removeGenerated: true })).steps).toEqual([
    'Units are not installed; nothing to disable.',
  ]);
});

test("somebody else's unit file stops the change and stays", async () => {
  const { backend, unitDir } = systemd();
  await backend.enable({ program });
  await backend.disable({ removeGenerated: true });
  const timer = join(unitDir, TIMER);
  // The text mentions the generating command, but on its second line, and the file still counts as
  // foreign.
  writeFileSync(timer, '[Timer]\n# Generated by `drumel service enable`\n');
  // Files are written one after the other until the foreign one is met, so the two before it are
  // reported as written. `steps` stays empty because the change broke off before its first step
  // was complete.
  expect(await backend.enable({ program })).toEqual({
    ok: false,
    steps: [],
    error: `${timer} exists and was not written by drumel; refusing to overwrite it.`,
    wroteUnitFiles: [join(unitDir, SERVE), join(unitDir, RUN_DUE)],
  });
  expect(readFileSync(timer, 'utf8')).toMatch(/^\[Timer]/);
});

// Three ways to be unreachable: no program to run, an error text of which only the first line is
// quoted, and a failure without any text, where the brackets are left out.
test.each([
  [{ code: 127, spawnError: 'ENOENT' }, 'systemctl is not installed or not on PATH.'],
  [
    { code: 1, stderr: 'Failed to connect to bus: No medium found\nTry again.\n' },
    'The systemd user manager is not reachable (Failed to connect to bus: No medium found).',
  ],
  [{ code: 1 }, 'The systemd user manager is not reachable.'],
])('an unreachable systemd says why, and nothing is changed: %o', async (answer, reason) => {
  const unitDir = join(temporaryFolder(), 'user');
  // Gives the same answer to whatever command is run.
  const { runner } = recordedRunner(() => answer);
  const backend = new SystemdServiceBackend(
    new SystemdUserServiceManager({ runner, platform: 'linux', unitDir }),
  );
  expect(await backend.status()).toMatchObject({ available: false, reason, active: null, entries: [] });
  expect(await backend.enable({ program })).toMatchObject({ ok: false, error: reason });
  expect(await backend.disable({ removeGenerated: true })).toMatchObject({ ok: false, error: reason });
  // The folder was never created, so the check for systemd comes before any write.
  expect(existsSync(unitDir)).toBe(false);
});

// The answer is compared without regard to case, and an empty one counts as lingering being off.
test.each([
  ['Yes', []],
  ['no', [LINGER_HINT]],
  ['', [LINGER_HINT]],
])('with linger "%s", the hints are %o', async (linger, hints) => {
  const { backend } = systemd({ linger });
  expect(backend.enableHints(await backend.status())).toEqual(hints);
});
