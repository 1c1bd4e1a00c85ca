import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { pingDaemon } from '#engine/daemon/await-daemon.ts';
import { buildCli } from '../scripts/build.ts';
import { drumel, serve } from './support/drumel.ts';
import { standInLogin } from './support/stand-in-systemd.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { startWorld } from './world/world.ts';

// Each row gives the arguments, the exit code and a part of the output. A command line that is
// itself wrong ends with 2, and a well-formed one that can't be carried out with 1. Numbers are
// tried just past their range: 65536 where 65535 is the most, 61 where 60 is.
test.each([
  [['--help'], 0, 'Usage: npm run --silent drumel -- <command> [options]'],
  [['service'], 0, 'service enable'],
  [['serve', '--help'], 0, '--mcp-port <port>'],
  [['sites', 'remove'], 2, '"sites remove" is not a command.'],
  [['sites', 'add'], 2, '"sites add" takes <address>.'],
  [['serve', '--port', '1'], 2, "Unknown option '--port'."],
  [['serve', '--data-dir'], 2, "Option '--data-dir <value>' argument missing."],
  [['serve', '--data-dir', ''], 2, '--data-dir was given nothing.'],
  [['serve', '--data-dir', '/etc/passwd'], 1, '/etc/passwd is not a folder.'],
  [['serve', '--mcp-port', '65536'], 2, '--mcp-port takes a whole number from 1 to 65535.'],
  [
    ['serve', '--launched-by', 'cron'],
    2,
    '--launched-by takes one of app, systemd, launchd, task-scheduler.',
  ],
  [['dfs', '--action', 'serp'], 2, '--action takes collect_pending.'],
  [['backup', 'schedule', '--keep', '61'], 2, '--keep takes a whole number from 1 to 60.'],
  [['restore', 'old.drumel-backup'], 2, '--to tells which new folder to restore into.'],
  [['restore', 'activate', '/nowhere'], 1, 'That folder is not a completed restore'],
  [
    ['status', '--data-dir', '/nowhere'],
    1,
    'Start the daemon with `npm run --silent drumel -- serve` and try again.',
  ],
])('drumel %j', async (args, code, text) => {
  const { stdout, stderr, ...finished } = await drumel(args);
  expect(finished.code).toBe(code);
  // Help goes to stdout and refusals to stderr, so a text on the wrong stream fails the test.
  expect(code === 0 ? stdout : stderr).toContain(text);
});

test('whoever reads only the beginning, as `head` does, sees no fault', async () => {
  const dataDir = temporaryFolder();
  mkdirSync(join(dataDir, 'logs'));
  writeFileSync(join(dataDir, 'logs/serve.log'), 'a line\n'.repeat(50));
  const child = spawn(process.execPath, [await buildCli(), 'logs', '--data-dir', dataDir]);
  // With the reading end closed, what the program writes can fail with EPIPE. It has to take that
  // for an ordinary end: exit code 0 and nothing on stderr.
  child.stdout.destroy();
  // Both are awaited together, so that stderr is read and the listener for `close` is in place
  // before the program ends.
  const [stderr, [code]] = await Promise.all([text(child.stderr), once(child, 'close')]);
  expect({ code, stderr }).toEqual({ code: 0, stderr: '' });
});

test('neither the log nor a refusal can steer the terminal', async () => {
  const dataDir = temporaryFolder();
  mkdirSync(join(dataDir, 'logs'));
  // Escape and bell would set the window's title here. Only these two invisible characters are
  // taken out, so `]0;owned` stays behind as harmless text.
  writeFileSync(join(dataDir, 'logs/serve.log'), 'Google says: \u001b]0;owned\u0007no\n');
  expect((await drumel(['logs', '--data-dir', dataDir])).stdout).toContain('Google says: ]0;ownedno\n');
  expect((await drumel(['\u001b[2Jstatus'])).stderr).toContain('"[2Jstatus" is not a command.');
});

test('sites are added and listed, and their queries sorted by a thread of the bundle', async () => {
  const dataDir = temporaryFolder();
  const { client } = await serve(dataDir);
  const options = ['--data-dir', dataDir];
  const add = (name: string) => drumel(['sites', 'add', 'WWW.Northside.com.au', '--name', name, ...options]);
  // The refusal must leave no site behind, or adding the same address next would fail as a
  // duplicate.
  expect(await add('Northside\u001b[2J')).toMatchObject({
    code: 1,
    stderr: expect.stringContaining('characters that cannot be seen'),
  });
  expect(await add('Northside')).toMatchObject({ stdout: 'Added Northside (northside.com.au).\n' });
  expect(await drumel(['sites', 'add', 'https://northside.com.au/', ...options])).toMatchObject({
    code: 1,
    stderr: expect.stringContaining('A site with that domain already exists.'),
  });
  expect((await drumel(['sites', 'list', ...options])).stdout).toContain('northside-com-au  Northside');
  expect(JSON.parse((await drumel(['sites', 'list', '--json', ...options])).stdout)).toMatchObject([
    {
      slug: 'northside-com-au',
      client_group: 'local_client',
      country_code: 'aus',
      monthly_budget_micros: 2_000_000,
    },
  ]);
  // Adding a site doesn't wait for its queries to be sorted. The hash stays null until that is
  // done, so it is asked for again for up to a minute.
  await vi.waitFor(async () => {
    const { site } = await client.call('sites.get', { slug: 'northside-com-au' });
    expect(site.gsc_ruleset_hash).not.toBeNull();
  }, 60_000);
});

test.runIf(process.platform === 'linux')(
  'what is due starts the service, and the login service takes it over',
  async () => {
    const home = temporaryFolder();
    const env = standInLogin(home);
    const target = { dataDir: join(home, 'data/drumel'), socketPath: join(home, 'run/drumel/daemon.sock') };
    // The service here is started by a command and not by the test, so it is found by asking who
    // answers on the socket. Registered before the first start, this also stops a service that a
    // failed step leaves running.
    onTestFinished(async () => {
      const left = await pingDaemon(target, 60_000);
      if (left) process.kill(left.pid);
    });
    const launchedBy = async () =>
      JSON.parse((await drumel(['status', '--json'], env)).stdout).runtime.launchedBy;

    // Nothing runs yet, so `run-due` has to start the service itself, which is then recorded as
    // launched by `app`.
    expect(await drumel(['run-due', '--timeout-minutes', '10'], env)).toEqual({
      code: 0,
      stdout: 'Everything that was due is done.\n',
      stderr: '',
    });
    expect(await launchedBy()).toBe('app');
    expect((await drumel(['setup', 'status'], env)).stdout).toMatch(
      /^optional +Background service +Not set up: .*\n +`npm run --silent drumel -- service enable`$/m,
    );
    expect(await drumel(['service', 'enable'], env)).toMatchObject({ code: 0, stderr: '' });
    expect(await launchedBy()).toBe('systemd');
    expect((await drumel(['service', 'status'], env)).stdout).toContain(
      'The service starts when you log in.',
    );
    const { stdout: setUp } = await drumel(['setup', 'status'], env);
    expect(setUp).toMatch(/^done +Background service +Runs at login \(systemd user service\)\.$/m);
    expect(setUp).toMatch(
      /^missing +First site +No site added yet\.\n +`npm run --silent drumel -- sites add`$/m,
    );
    const unit = join(home, 'config/systemd/user/drumel-serve.service');
    const startsAnother = 'It starts another program than this one';
    // Looked at before the unit is changed as well, so that the finding further down can only come
    // from the change.
    expect((await drumel(['doctor'], env)).stdout).not.toContain(startsAnother);
    // The unit now names a program other than this one, as it would after the program had moved.
    writeFileSync(unit, readFileSync(unit, 'utf8').replaceAll('cli.js', 'moved.js'));
    expect((await drumel(['doctor'], env)).stdout).toContain(startsAnother);
    await drumel(['stop'], env);
    // With the service stopped, `run-due` has to start it through the login service and put the
    // unit right on the way: `systemd` launched it, and `doctor` no longer complains.
    await drumel(['run-due'], env);
    expect(await launchedBy()).toBe('systemd');
    expect((await drumel(['doctor'], env)).stdout).not.toContain(startsAnother);
    expect(await drumel(['service', 'disable', '--remove'], env)).toMatchObject({ code: 0, stderr: '' });
    expect(existsSync(unit)).toBe(false);
    // Disabling has also ended the running service, so there is nothing left to stop.
    expect((await drumel(['stop'], env)).stdout).toBe('The service is not running.\n');
  },
);

test('a test notification is told of as it went', async () => {
  const { dataDir, notifier } = await startWorld();
  const args = ['alerts', 'test', '--data-dir', dataDir];
  expect(await drumel(args)).toMatchObject({ code: 0, stdout: expect.stringMatching(/^Sent as Drumel\./) });
  // Sets what the notifier answers from here on. The command must then fail and put the reason
  // into words.
  notifier.says = { outcome: 'not_supported', reason: 'no_session_bus', allowed: null, shownAs: null };
  expect(await drumel(args)).toMatchObject({
    code: 1,
    stderr: expect.stringContaining('no desktop session'),
  });
});
