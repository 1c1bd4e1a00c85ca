// Everything that has to hold before a change lands: types, format and lint, the import table, the tests.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildApplication, buildCli } from './build.ts';
import { buildWindow } from './build-window.ts';
import { installBrowser } from './install-browser.ts';

interface Check {
  name: string;
  command: string[];
}

const quick: Check[] = [
  { name: 'types', command: ['tsc', '--pretty', String(Boolean(process.stdout.isTTY))] },
  {
    name: 'types of the window',
    command: ['tsc', '--pretty', String(Boolean(process.stdout.isTTY)), '--project', 'src/renderer'],
  },
  {
    name: 'format and lint',
    command: ['biome', 'ci', '--error-on-warnings', `--colors=${process.stdout.isTTY ? 'force' : 'off'}`],
  },
  { name: 'allowed imports', command: ['node', 'scripts/check-imports.ts'] },
  { name: 'writing SQL', command: ['node', 'scripts/check-sql.ts'] },
];
const tests: Check = { name: 'tests', command: ['vitest', 'run', ...process.argv.slice(2)] };

installBrowser();
const results = await Promise.all(quick.map(runQuietly));
// Once for all tests, which would otherwise each begin to build what is out of date.
await Promise.all([buildCli(), buildApplication(), buildWindow()]);
const testsPassed = await run(tests);
process.exit(results.every(Boolean) && testsPassed ? 0 : 1);

/** Prints a check's output only when it fails, so that the tests' own report stays readable. */
async function runQuietly(check: Check): Promise<boolean> {
  const started = performance.now();
  const { code, output } = await execute(check, 'pipe');
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  console.log(`${code === 0 ? 'ok    ' : 'failed'} ${check.name} (${seconds} s)`);
  if (code !== 0) console.log(output);
  return code === 0;
}

async function run(check: Check): Promise<boolean> {
  return (await execute(check, 'inherit')).code === 0;
}

function execute({ command }: Check, stdio: 'pipe' | 'inherit'): Promise<{ code: number; output: string }> {
  const [name, ...args] = command as [string, ...string[]];
  const child = spawn(join('node_modules', '.bin', name), args, {
    stdio: ['ignore', stdio, stdio],
    shell: process.platform === 'win32',
  });
  const chunks: Buffer[] = [];
  child.stdout?.on('data', (chunk) => chunks.push(chunk));
  child.stderr?.on('data', (chunk) => chunks.push(chunk));
  return new Promise((resolve, reject) => {
    child.on('error', reject);
    child.on('close', (code) => resolve({ code: code ?? 1, output: Buffer.concat(chunks).toString() }));
  });
}
