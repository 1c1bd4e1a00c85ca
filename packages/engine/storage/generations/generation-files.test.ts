import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { nextGenerationId } from './generation-files.ts';

test('generations are counted on in the width they have, past names that are taken', () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, 'g0002'));
  for (const [current, next] of [
    ['g0001', 'g0003'],
    ['g0009', 'g0010'],
    ['g9999', 'g10000'],
    ['g000123', 'g000124'],
  ] as const) {
    expect(nextGenerationId(current, folder)).toBe(next);
  }
  expect(nextGenerationId('g_0195a0b1c2d3', folder)).toMatch(/^g_[0-9a-f]{12}$/);
});
