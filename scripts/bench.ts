// Measures what has to be fast, each beside plain SQLite doing the same, and fails when an aim is missed.
import { globSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { Benchmark } from '../bench/support/benchmark.ts';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const table = [['', 'figure', 'aim', 'comparison']];
for (const file of globSync('bench/*.ts', { cwd: root }).sort()) {
  const { default: benchmark }: { default: Benchmark } = await import(pathToFileURL(join(root, file)).href);
  console.error(`${benchmark.name}…`);
  const { figure, comparison, met } = await benchmark.measure();
  table.push([benchmark.name, figure, `${met ? 'met' : 'MISSED'}: ${benchmark.aim}`, comparison]);
  if (!met) process.exitCode = 1;
}

const widths = table[0]!.map((_, column) => Math.max(...table.map((row) => row[column]!.length)));
const lines = table.map((row) => row.map((cell, column) => cell.padEnd(widths[column]!)).join('   '));
console.log(`\n${lines.join('\n')}`);
