import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

// Nothing else tells of a task that was written and never listed: it just isn't done.
test('every task that a domain has is on the list', () => {
  const list = readFileSync(`${import.meta.dirname}/due-tasks.ts`, 'utf8');
  const sources = globSync(`${import.meta.dirname}/*/**/*.ts`).map((file) => readFileSync(file, 'utf8'));
  const tasks = sources.flatMap((source) => [
    ...source.matchAll(/^export const (\w+): Due(?:Task|Work|Job)\b/gm),
  ]);
  expect(tasks.length).toBeGreaterThan(20);
  expect(tasks.map(([, name]) => name!).filter((name) => !list.includes(`  ${name},\n`))).toEqual([]);
});
