// Keeps SQL that changes a table in the storage engine, where a table has one file that writes it.
import { globSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const WRITES =
  /\b(?:INSERT\s+(?:OR\s+\w+\s+)?INTO|REPLACE\s+INTO|DELETE\s+FROM|UPDATE\s+(?:OR\s+\w+\s+)?\S+\s+SET|(?:CREATE|DROP|ALTER)\s+(?:TABLE|INDEX|VIEW|TRIGGER))\b/g;

const root = dirname(dirname(fileURLToPath(import.meta.url)));
// The removal of a whole site goes through every table by one list, and has its own folder in the engine.
const WRITERS = /^packages.engine.(storage|site-data)\b|\.test\.ts$/;
const files = globSync(['packages/**/*.ts', 'src/**/*.{ts,tsx}'], { cwd: root }).filter(
  (file) => !WRITERS.test(file),
);
const problems = files.flatMap((file) => {
  const source = readFileSync(join(root, file), 'utf8');
  return [...source.matchAll(WRITES)].map(({ 0: sql, index }) => {
    const line = source.slice(0, index).split('\n').length;
    return `${file}:${line} changes a table (${sql.replace(/\s+/g, ' ')}). That belongs in packages/engine/storage.`;
  });
});

for (const problem of problems) console.error(problem);
process.exit(problems.length === 0 ? 0 : 1);
