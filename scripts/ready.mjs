// Runs one of the project's scripts on the project's own Node.js, after installing whatever is missing.
// Plain JavaScript for older Node.js versions: a fresh clone starts here with whatever the machine has.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, realpathSync, writeFileSync } from 'node:fs';
import module from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const stamp = join(root, 'node_modules', '.installed-lock');
const ownNode = join(root, 'node_modules', 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node');

const isNew = installWhenLockChanged();
const [script, ...args] = process.argv.slice(2);
const path = join(root, script);
const starter = process.ppid;
// npm finds it on its path, except when this very start has installed it.
if (!isNew && realpathSync(process.execPath) === realpathSync(ownNode)) {
  stopWithStarter(() => process.kill(process.pid, 'SIGTERM'));
  // Emptied by every build, which makes most of it useless.
  module.enableCompileCache(join(root, 'dist', 'compiled'));
  process.chdir(root);
  process.argv = [process.execPath, path, ...args];
  await import(pathToFileURL(path).href);
} else {
  const child = spawn(ownNode, [path, ...args], { cwd: root, stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal));
  stopWithStarter(() => child.kill('SIGTERM'));
  child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)));
}

/** The shell that npm puts in between dies of a signal without passing it on, and the script would run on unseen. */
function stopWithStarter(stop) {
  const watch = setInterval(() => {
    if (process.ppid === starter) return;
    clearInterval(watch);
    stop();
  }, 500).unref();
}

function installWhenLockChanged() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(ownNode) && existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return false;
  console.error('Installing what Drumel needs…');
  const install = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: ['ignore', 2, 2],
    shell: process.platform === 'win32',
  });
  if (install.status !== 0 || !existsSync(ownNode)) {
    console.error(
      'The installation did not finish. Check the internet connection and run the command again.',
    );
    process.exit(1);
  }
  writeFileSync(stamp, lock);
  return true;
}
