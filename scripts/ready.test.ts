import { execFile } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';

/** In place of npm, which Windows looks for under another name. Its settings leave out all that it isn't told to bring. */
const NPM = `#!/bin/sh
echo "$1" >> installed
[ -z "$ENDS" ] || kill "$ENDS"
mkdir -p node_modules/node/bin node_modules/@rolldown
case "$*" in *--include=dev*--include=optional*) mkdir -p node_modules/@rolldown/binding-of-this-computer;; esac
case "$NO_SCRIPTS $*" in " ci"*|*"rebuild node --ignore-scripts=false"*) ln -sf '${process.execPath}' node_modules/node/bin/node;; esac
`;

function project() {
  const root = temporaryFolder();
  for (const folder of ['scripts', 'dist']) mkdirSync(join(root, folder));
  copyFileSync(join(import.meta.dirname, 'ready.mjs'), join(root, 'scripts', 'ready.mjs'));
  writeFileSync(join(root, 'package-lock.json'), '{}');
  writeFileSync(join(root, 'hello.mjs'), "console.log('hello')");
  writeFileSync(join(root, 'npm'), NPM, { mode: 0o700 });
  const env = { ...process.env, PATH: `${root}${delimiter}${process.env.PATH}` };
  return {
    root,
    env,
    start: async (more: NodeJS.ProcessEnv = {}) => {
      const options = { cwd: root, env: { ...env, ...more }, timeout: 30_000 };
      return (await promisify(execFile)(process.execPath, ['scripts/ready.mjs', 'hello.mjs'], options))
        .stdout;
    },
    installed: () => readFileSync(join(root, 'installed'), 'utf8').trim().split('\n'),
  };
}

test.skipIf(process.platform === 'win32')(
  'one of two starts installs, also after one that was cut short and whose number another program has now',
  async () => {
    const { root, start, installed } = project();
    const turn = join(root, 'dist', 'installing');
    writeFileSync(turn, `${process.pid}`);
    utimesSync(turn, 0, 0);
    expect(await Promise.all([start(), start()])).toEqual(['hello\n', 'hello\n']);
    expect(installed()).toEqual(['ci']);
  },
);

test.skipIf(process.platform === 'win32')(
  "Node.js comes where packages' scripts are off, and half an installation is finished",
  async () => {
    const { root, start, installed } = project();
    expect(await start({ NO_SCRIPTS: 'true' })).toBe('hello\n');
    expect(installed()).toEqual(['ci', 'rebuild']);
    rmSync(join(root, 'node_modules/@rolldown'), { recursive: true });
    for (const _start of [1, 2]) expect(await start()).toBe('hello\n');
    expect(installed()).toEqual(['ci', 'rebuild', 'ci']);
  },
);

test.skipIf(process.platform === 'win32')(
  'a start that is ended while it installs opens nothing afterwards',
  async () => {
    const { root, env, installed } = project();
    const command = 'ENDS=$$ "$0" scripts/ready.mjs hello.mjs; true';
    // What it leaves running holds the output open, and is waited for as well.
    const ended = promisify(execFile)('sh', ['-c', command, process.execPath], { cwd: root, env });
    await expect(ended).rejects.toMatchObject({ signal: 'SIGTERM', stdout: '' });
    expect(installed()).toEqual(['ci']);
    expect(existsSync(join(root, 'node_modules/.installed-lock'))).toBe(true);
  },
);
