// Measures what has to be fast, each beside plain SQLite doing the same, and fails when an aim is missed.
// `npm run bench load-history open-site` measures only some: each goes by the name of its file in bench/.
import { globSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { Benchmark } from '../bench/support/benchmark.ts';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const named = process.argv.slice(2);
const files =
  named.length > 0 ? named.map((name) => `bench/${name}.ts`) : globSync('bench/*.ts', { cwd: root });
const table = [['', 'figure', 'aim', 'comparison']];
for (const file of files.sort()) {
  const { default: benchmark }: { default: Benchmark } = await import(pathToFileURL(join(root, file)).href);
  console.error(`${benchmark.name}…`);
  const { figure, comparison, met } = await benchmark.measure();
  table.push([benchmark.name, figure, `${met ? 'met' : 'MISSED'}: ${benchmark.aim}`, comparison]);
  if (!met) process.exitCode = 1;
}

const widths = table[0]!.map((_, column) => Math.max(...table.map((row) => row[column]!.length)));
const lines = table.map((row) => row.map((cell, column) => cell.padEnd(widths[column]!)).join('   '));
console.log(`\n${lines.join('\n')}`);
