/*
 * Checks what the three desktop notifiers hand to their system's program and how they read its
 * answer. The Linux and macOS tests go through `recordedRunner`, whose callback answers each
 * command and whose `commands` keeps what was run. The Windows test brings its own runner, because
 * it has to look at the input, where the request travels.
 */
import { expect, test } from 'vitest';
import type { CommandResult, CommandRunner } from '#engine/daemon/login-service/command-runner.ts';
import { recordedRunner } from '#test/support/recorded-runner.ts';
import { LinuxNotifier } from './linux-notifier.ts';
import { MacNotifier } from './mac-notifier.ts';
import { WindowsNotifier } from './windows-notifier.ts';

/**
 * The dashes, the ampersand and the angle brackets are there to be misread, as an option or as
 * markup, if a notifier passes them on carelessly.
 */
const NOTIFICATION = { title: '--Site down: Smith & Sons', body: '<b>HTTP 503</b>' };
const MINE = `u ${process.getuid?.()}\n`;

// One answer serves every call of a row, so in "no service" the attempt to start it fails too. The
// last row has two different words: `state()` folds `other_user` into `no_notification_service`,
// while `show()` keeps it as the reason.
test.each<[case_: string, (call: string) => Partial<CommandResult>, state: string, reason: string]>([
  ['no tool', () => ({ code: 127, spawnError: 'ENOENT' }), 'unsupported', 'unsupported'],
  [
    'no session',
    () => ({ code: 1, stderr: 'Failed to connect to bus: No medium found' }),
    'no_session_bus',
    'no_session_bus',
  ],
  [
    'no service',
    () => ({ code: 1, stderr: 'Call failed: no such name' }),
    'no_notification_service',
    'no_notification_service',
  ],
  ["somebody else's service", () => ({ stdout: 'u 4242\n' }), 'no_notification_service', 'other_user'],
])('Linux with %s shows nothing and says why', async (_case, answer, state, reason) => {
  const { runner, commands } = recordedRunner((_program, args) => answer(args.join(' ')));
  const notifier = new LinuxNotifier(runner);
  expect(await notifier.state()).toBe(state);
  expect(await notifier.show(NOTIFICATION, () => {})).toMatchObject({ outcome: 'not_supported', reason });
  expect(commands.filter((command) => command.includes('Notify '))).toEqual([]);
});

test('Linux starts a service that waits to be needed, and gives it texts that are neither options nor markup', async () => {
  let isStarted = false;
  // The calls run in this order: a failed look for the owner, the start, a second look that finds
  // this user, then `Notify` with the id 7.
  const { runner, commands } = recordedRunner((_program, args) => {
    if (args.includes('StartServiceByName')) isStarted = true;
    if (args.includes('Notify')) return { stdout: 'u 7\n' };
    return isStarted ? { stdout: MINE } : { code: 1, stderr: 'no such name' };
  });
  const notifier = new LinuxNotifier(runner);
  expect(await notifier.show(NOTIFICATION, () => {})).toMatchObject({ outcome: 'sent', allowed: null });
  // `show()` spawns its click monitor directly, not through the recorded runner, so `stop()` has
  // to end that process here.
  notifier.stop();
  // Only the body is escaped; the title goes out as it is.
  expect(commands.at(-1)).toMatch(/^busctl --user -- call .*--Site down: Smith & Sons &lt;b&gt;HTTP 503/);
});

test('macOS gets the texts as arguments, and is not said to have shown anything', async () => {
  const { runner, commands } = recordedRunner(() => ({}));
  const shown = await new MacNotifier(runner).show(NOTIFICATION);
  expect(shown).toEqual({ outcome: 'sent', reason: null, allowed: null, shownAs: 'Script Editor' });
  expect(commands[0]).toMatch(/end run -- --Site down: Smith & Sons <b>HTTP 503<\/b>$/);
});

// A row holds the exit code, what the script prints, and the four fields expected. In the third
// row an exit code of 0 still means `turned_off`, because the setting read afterwards says so. In
// the last one nothing is printed, so the error output becomes the reason.
test.each([
  [0, { app: 'own', setting: 'Enabled', after: 'Enabled' }, 'sent', null, true, 'Drumel'],
  [
    0,
    { app: 'powershell', setting: '', after: '' },
    'sent',
    'setting_unreadable',
    null,
    'Windows PowerShell',
  ],
  [
    0,
    { app: 'own', setting: '', after: 'DisabledForUser' },
    'turned_off',
    'DisabledForUser',
    false,
    'Drumel',
  ],
  [
    3,
    { app: 'own', setting: 'DisabledByGroupPolicy', after: '' },
    'turned_off',
    'DisabledByGroupPolicy',
    false,
    'Drumel',
  ],
  [1, { app: 'own', setting: 'Enabled', after: '', error: 'No' }, 'failed', 'No', null, null],
  [1, null, 'failed', 'The script broke.', null, null],
])('Windows ending with %i and %o is told as %s', async (code, answer, outcome, reason, allowed, shownAs) => {
  let request = '';
  const runner: CommandRunner = async (_program, _args, _timeout, input) => {
    request = input!;
    return { code, stdout: answer ? JSON.stringify(answer) : '', stderr: 'The script broke.' };
  };
  const shown = await new WindowsNotifier(runner).show({ title: 'Café', body: '' });
  expect(shown).toEqual({ outcome, reason, allowed, shownAs });
  // The request is plain ASCII although the title has an "é", which must come back whole when the
  // JSON is parsed.
  expect(request).toMatch(/^[\x20-\x7e]+$/);
  expect(JSON.parse(request)).toMatchObject({ appId: 'au.tolvo.drumel', title: 'Café' });
});
