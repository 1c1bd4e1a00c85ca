/*
 * Drives the manager against an imitation of launchd that keeps its state in sets, while the
 * property lists are really written to a temporary home. The tests can therefore compare what
 * launchd was told, what it would answer and what lies on disk. Each call of launchd() starts
 * afresh; the last two tests use simpler runners that fail on purpose.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { recordedRunner } from '#test/support/recorded-runner.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import type { CommandResult } from './command-runner.ts';
import { LaunchAgentServiceManager } from './launch-agent-service-manager.ts';
import { type RunningDaemon, turnOnLoginService } from './login-service-switch.ts';

const SERVE = 'au.tolvo.drumel.serve';
const RUN_DUE = 'au.tolvo.drumel.run-due';
/**
 * The paths hold characters that mean something in XML, to show that they are escaped on the way
 * into the file.
 */
const program = { command: '', argv: ['/Applications/A & B/node', "/Applications/Kim's/<cli>.js"] };

/** A launchd that loads only agents whose file is there and which are not switched off. Each takes a moment to end. */
function launchd() {
  const homeDir = temporaryFolder();
  const loaded = new Set<string>();
  // Agents told to end that are still loaded. A bootstrap that comes too early is refused, so the
  // manager has to wait until print no longer finds them.
  const ending = new Set<string>();
  const off = new Set<string>();
  const tools = recordedRunner((program, [verb, target = '', file = '']): Partial<CommandResult> => {
    // Only the absolute path counts as launchctl; any other program is answered as missing.
    if (program !== '/bin/launchctl') return { code: 127, spawnError: 'ENOENT' };
    switch (verb) {
      case 'print':
        // The first print after a bootout still finds the agent and then drops it, so the second
        // one reports it gone.
        if (ending.delete(target)) loaded.delete(target);
        else if (!loaded.has(target)) return { code: 113, stderr: `Could not find service "${target}"` };
        return {
          stdout: `${target} = {\n\tstate = ${target.endsWith('serve') ? 'running' : 'waiting'}\n}\n`,
        };
      case 'bootout':
        // The set that add returns is truthy, so a loaded agent gives the empty result that stands
        // for success.
        return loaded.has(target) && ending.add(target)
          ? {}
          : { code: 3, stderr: 'Boot-out failed: 3: No such process' };
      case 'enable':
        off.delete(target);
        return {};
      case 'disable':
        off.add(target);
        return {};
      case 'bootstrap': {
        // Bootstrap gets a domain and a file, the other verbs a full target. "gui/501" and
        // "au.tolvo.drumel.serve.plist" give "gui/501/au.tolvo.drumel.serve", the form in which
        // the sets keep agents.
        const job = `${target}/${file.match(/([^/]+)\.plist$/)?.[1]}`;
        // A missing file, an agent already loaded and one switched off all fail alike, so enable
        // has to come before bootstrap once an agent was disabled.
        if (!existsSync(file) || loaded.has(job) || off.has(job)) {
          return { code: 5, stderr: 'Bootstrap failed: 5: Input/output error' };
        }
        loaded.add(job);
        return {};
      }
      default:
        return { code: 64, stderr: `Unrecognized subcommand: ${verb}` };
    }
  });
  const manager = new LaunchAgentServiceManager({ runner: tools.runner, uid: 501, homeDir });
  return { manager, folder: `${homeDir}/Library/LaunchAgents`, commands: tools.commands };
}

test('agents are written, loaded, replaced, switched off and removed', async () => {
  const { manager, folder, commands } = launchd();
  const on = {
    ok: true,
    error: null,
    steps: [`Wrote 2 LaunchAgents to ${folder}`, `launchctl bootstrap gui/501 ${SERVE}, ${RUN_DUE}`],
    wroteUnitFiles: [`${folder}/${SERVE}.plist`, `${folder}/${RUN_DUE}.plist`],
  };
  expect(await manager.enable({ program })).toEqual(on);
  expect(readFileSync(manager.plistPath(SERVE), 'utf8')).toContain(
    `\t\t<string>/Applications/A &amp; B/node</string>\n\t\t<string>/Applications/Kim's/&lt;cli&gt;.js</string>\n`,
  );
  // The imitation calls the run-due agent "waiting", which shows as loaded but not running; the
  // service still counts as active.
  expect(await manager.status()).toEqual({
    backend: 'launchd',
    available: true,
    reason: null,
    installed: true,
    enabled: true,
    active: true,
    installable: true,
    entries: [
      { name: SERVE, state: 'loaded · running', path: manager.plistPath(SERVE) },
      { name: RUN_DUE, state: 'loaded · not running', path: manager.plistPath(RUN_DUE) },
    ],
  });
  // Both agents are loaded by now, so the same result is possible only if they were booted out and
  // gone before the new bootstrap.
  expect(await manager.enable({ program })).toEqual(on);
  const moved = { command: '', argv: ['/Users/kim/node', '/Users/kim/cli.js'] };
  // The program's paths are part of the written files, so one that lies elsewhere makes them
  // outdated.
  expect([program, moved].map((each) => manager.isOutdated(each))).toEqual([false, true]);

  expect((await manager.disable()).steps).toEqual([`launchctl bootout and disable ${SERVE}, ${RUN_DUE}`]);
  expect(await manager.status()).toMatchObject({
    installed: true,
    enabled: false,
    active: false,
    entries: [{ state: 'installed · not loaded' }, { state: 'installed · not loaded' }],
  });

  // Emptied so that the check for bootstrap sees only the commands of the next enable.
  commands.length = 0;
  expect((await manager.enable({ program, start: false })).steps[1]).toBe(
    `launchctl enable ${SERVE}, ${RUN_DUE} (loads at next login)`,
  );
  expect(commands.filter((command) => command.includes('bootstrap'))).toEqual([]);

  // Without the generated marker the file counts as somebody else's, so only the other one is
  // removed.
  writeFileSync(manager.plistPath(RUN_DUE), '<plist/>');
  expect((await manager.disable({ removeGenerated: true })).steps[1]).toBe(
    `Removed 1 generated LaunchAgents from ${folder}`,
  );
  expect([SERVE, RUN_DUE].map((label) => existsSync(manager.plistPath(label)))).toEqual([false, true]);
});

test('a service of launchd ends by itself before it is replaced', async () => {
  const { manager, commands } = launchd();
  await manager.enable({ program });
  commands.length = 0;
  const daemon = { pid: 7, runtime: { launchedBy: 'launchd' } } as RunningDaemon;
  // Push returns the new length, so this notes the call and answers true. It also stands in for
  // waitForExit.
  const stop = async (pid: number) => commands.push(`stop ${pid}`) > 0;
  const { ok } = await turnOnLoginService(manager, program, daemon, { stop, waitForExit: stop });
  // The daemon is stopped before the first launchctl command, not by a bootout while it still
  // runs.
  expect([ok, commands[0]]).toEqual([true, 'stop 7']);
});

test('an agent whose file was deleted by hand is not installed, though it still runs', async () => {
  const { manager } = launchd();
  await manager.enable({ program });
  // Only the file goes; the imitation keeps the agent loaded. Installed thus follows the disk, and
  // active follows launchd.
  rmSync(manager.plistPath(SERVE));
  expect(await manager.status()).toMatchObject({
    installed: false,
    enabled: false,
    active: true,
    entries: [{ name: SERVE, state: 'not installed', path: null }, { state: 'loaded · not running' }],
  });
});

test('nothing is written over a file of somebody else, nor without the paths it needs', async () => {
  const { manager } = launchd();
  expect(await manager.enable({ program: { command: 'node cli.js', argv: [] } })).toMatchObject({
    ok: false,
    error: 'The LaunchAgent needs the absolute Node.js and CLI paths.',
  });
  await manager.enable({ program });
  // With the first file gone, it would reappear if the manager wrote it before checking the
  // second. Both have to be checked before either is written.
  rmSync(manager.plistPath(SERVE));
  writeFileSync(manager.plistPath(RUN_DUE), '<plist/>');
  expect(await manager.enable({ program })).toEqual({
    ok: false,
    steps: [],
    error: `${manager.plistPath(RUN_DUE)} exists and was not written by Drumel; refusing to overwrite it.`,
    wroteUnitFiles: [],
  });
  expect(existsSync(manager.plistPath(SERVE))).toBe(false);
});

test('a failed step ends the change and says what was done before it', async () => {
  const homeDir = temporaryFolder();
  // Print answers 113, so no agent is loaded and nothing has to end first; bootstrap is the one
  // step that fails.
  const { runner } = recordedRunner((_, [verb]) =>
    verb === 'bootstrap'
      ? { code: 5, stderr: 'Bootstrap failed: 5: Input/output error\n' }
      : { code: verb === 'print' ? 113 : 0 },
  );
  const manager = new LaunchAgentServiceManager({ runner, uid: 501, homeDir });
  // The error names only the first agent, as the change stops there. The files already written are
  // still listed, so the caller knows what was left on disk.
  expect(await manager.enable({ program })).toMatchObject({
    ok: false,
    steps: [`Wrote 2 LaunchAgents to ${homeDir}/Library/LaunchAgents`],
    error: `launchctl bootstrap gui/501 ${SERVE} failed (exit 5): Bootstrap failed: 5: Input/output error`,
    wroteUnitFiles: [manager.plistPath(SERVE), manager.plistPath(RUN_DUE)],
  });
});

test('without launchctl there is no status to tell', async () => {
  const { runner } = recordedRunner(() => ({ code: 127, spawnError: 'ENOENT' }));
  const status = await new LaunchAgentServiceManager({ runner, homeDir: temporaryFolder() }).status();
  // Active is null, not false: without launchctl nobody can tell whether the service runs.
  expect(status).toMatchObject({ available: false, reason: 'launchctl could not be run.', active: null });
});
