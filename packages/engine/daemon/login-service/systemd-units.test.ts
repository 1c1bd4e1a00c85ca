/*
 * Checks the rendered units in two ways: systemd's own verifier reads them for folder names full
 * of special characters, and plain text comparison covers a command that needs no quoting.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { systemdCommand } from './service-program.ts';
import { ALL_UNITS, renderUserUnits } from './systemd-units.ts';

/**
 * `spawnSync` does not throw for a missing program but gives a null status, so the verifier test
 * is skipped there.
 */
const hasSystemd = spawnSync('systemd-analyze', ['--version']).status === 0;

test.runIf(hasSystemd).each(['my tools, 100%h $HOME', `O'Hara's "tools"`])(
  'systemd accepts the units of a program in the folder %s',
  (name) => {
    const folder = temporaryFolder();
    const tools = join(folder, name);
    mkdirSync(tools);
    const program = join(tools, 'node');
    // The verifier also checks that the program in ExecStart exists and is executable, hence the
    // mode.
    writeFileSync(program, '', { mode: 0o755 });

    const programPaths = [program, join(tools, 'cli.js')];
    const command = systemdCommand(programPaths);
    const units = renderUserUnits({ cliCommand: command, generatedMarker: true, programPaths });
    for (const [name, text] of Object.entries(units)) writeFileSync(join(folder, name), text);
    // The trailing colon in SYSTEMD_UNIT_PATH keeps the default search path after the folder, so
    // targets the units refer to are still found.
    const verified = spawnSync('systemd-analyze', ['--user', 'verify', ...ALL_UNITS], {
      cwd: folder,
      env: { ...process.env, XDG_RUNTIME_DIR: folder, SYSTEMD_UNIT_PATH: `${folder}:` },
      encoding: 'utf8',
    });
    // Warnings can leave the exit status at 0, so stderr must be empty as well.
    expect(verified).toMatchObject({ status: 0, stderr: '' });
  },
);

test('a plain command stands in the units as it is', () => {
  const units = renderUserUnits({
    cliCommand: systemdCommand(['node', '/src/cli.js']),
    generatedMarker: false,
  });
  expect(units['drumel-serve.service']).toMatch(/^\[Unit\]\n/);
  expect(units['drumel-serve.service']).toContain(
    '\nExecStart=node /src/cli.js serve --launched-by systemd\n',
  );
});
