import { readFileSync } from 'node:fs';
import type { TestProject } from 'vitest/node';
import { START } from '../set-clock.ts';
import { madeWorkspace } from './seed-workspace.ts';

/** Has the seeded workspace ready where tests want it, since making it could take all the time that one of them has. */
export default async function beforeTests(project: TestProject): Promise<void> {
  const [, , , ...named] = process.argv;
  const { testFiles } = await project.globTestFiles(named.filter((name) => !name.startsWith('-')));
  const wanted = testFiles.some((file) => readFileSync(file, 'utf8').includes('seeded: true'));
  if (wanted) await madeWorkspace(new Date(START));
}
