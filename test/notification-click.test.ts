/*
 * Runs the service as systemd would launch it, with shell scripts in place of busctl and
 * systemd-run, and checks which command a click on a notification leads to. The scripts and the
 * test signal each other through files in the temporary home: "clicked" makes the fake monitor
 * report the action, and "asked" receives the arguments that systemd-run was given.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { waitForDaemon } from '#engine/daemon/await-daemon.ts';
import { drumel, startDrumel } from './support/drumel.ts';
import { standInLogin } from './support/stand-in-systemd.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

/** A desktop where notification 7 is clicked once there is a file "clicked". */
const BUSCTL = `
case "$*" in
  *GetConnectionUnixUser*) echo "u $(id -u)" ;;
  *Notify*) echo 'u 7' ;;
  *monitor*)
    until [ -e "$HOME/clicked" ] || [ ! -d "$HOME" ]; do sleep 0.1; done
    echo '{"member":"ActionInvoked","payload":{"type":"us","data":[7,"default"]}}' ;;
esac
`;

test.runIf(process.platform === 'linux')(
  'a service of systemd has it open the application, in the present session and apart from the service',
  async () => {
    const home = temporaryFolder();
    const env = standInLogin(home);
    const asked = join(home, 'asked');
    // The arguments are written to another file first and moved into place when complete, so the
    // poll below can't read half a list. There is one argument to a line.
    const scripts = {
      busctl: BUSCTL,
      'systemd-run': `printf '%s\\n' "$@" > "$HOME/new"; mv "$HOME/new" "$HOME/asked"`,
    };
    for (const [name, script] of Object.entries(scripts)) {
      writeFileSync(join(home, 'bin', name), `#!/bin/sh\n${script}`, { mode: 0o700 });
    }
    const target = { dataDir: join(home, 'data/drumel'), socketPath: join(home, 'run/drumel/daemon.sock') };
    await startDrumel(['serve', '--launched-by', 'systemd'], env);
    await waitForDaemon(target, { timeoutMs: 60_000, intervalMs: 10 });

    expect(await drumel(['alerts', 'test'], env)).toMatchObject({ code: 0 });
    // Created only after the test alert has gone out, so that the click follows its notification.
    writeFileSync(join(home, 'clicked'), '');
    await expect.poll(() => existsSync(asked)).toBe(true);
    const command = readFileSync(asked, 'utf8').trim().split('\n');
    expect(command).toEqual(expect.arrayContaining(['--user', `--setenv=DRUMEL_DATA_DIR=${target.dataDir}`]));
    // What comes after "--" is the command itself and has to match exactly; of the options before
    // it only two are looked for, in whatever order.
    expect(command.slice(command.indexOf('--') + 1)).toEqual([
      process.execPath,
      join(import.meta.dirname, '../scripts/start.ts'),
      'drumel://inbox',
    ]);
  },
);
