// Keeps SQL that changes a table in the storage engine, where a table has one file that writes it.
import { globSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const WRITES =
  /\b(?:INSERT\s+(?:OR\s+\w+\s+)?INTO|REPLACE\s+INTO|DELETE\s+FROM|UPDATE\s+(?:OR\s+\w+\s+)?\S+\s+SET|(?:CREATE|DROP|ALTER)\s+(?:TEMP\s+)?(?:TABLE|INDEX|VIEW|TRIGGER))\b/g;

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const files = globSync('packages/daemon/**/*.ts', { cwd: root }).filter((file) => !file.endsWith('.test.ts'));
const problems = files.flatMap((file) => {
  const source = readFileSync(join(root, file), 'utf8');
  return [...source.matchAll(WRITES)].map(({ 0: sql, index }) => {
    const line = source.slice(0, index).split('\n').length;
    return `${file}:${line} changes a table (${sql.replace(/\s+/g, ' ')}). That belongs in packages/engine/storage.`;
  });
});

for (const problem of problems) console.error(problem);
process.exit(problems.length === 0 ? 0 : 1);
