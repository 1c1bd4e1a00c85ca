import { expect, test } from 'vitest';
import { FIRST_DRAFT, toDraft, toSettings, type VerificationDraft } from './verification-draft.ts';

test.each<[Partial<VerificationDraft>, object]>([
  [{ scripts: 'lint  test,,build' }, { scripts: ['lint', 'test', 'build'] }],
  [{ minutes: '2.5' }, { timeoutMs: 150_000 }],
  [{ baseBranch: '  ' }, { baseBranch: null }],
  [{ ciChecks: 'build' }, { ciProvider: null, ciRepo: null, ciChecks: [] }],
  [
    { ciRepo: ' tidewell/website ', ciChecks: 'Build and test, lint' },
    { ciProvider: 'github_checks', ciRepo: 'tidewell/website', ciChecks: ['Build and test', 'lint'] },
  ],
])('%j is saved with %j', (typed, saved) => {
  expect(toSettings('s', { ...FIRST_DRAFT, ...typed })).toMatchObject(saved);
});

test.each(['abc', '0', '-3', '', 'Infinity'])('a time limit of "%s" leaves the saved one', (minutes) => {
  expect(toSettings('s', { ...FIRST_DRAFT, minutes })).not.toHaveProperty('timeoutMs');
});

test('what was saved comes back as it was typed', () => {
  const settings = {
    ...{ siteUid: 's', localBuild: true, scripts: ['check', 'build'], timeoutMs: 150_000, updatedAt: null },
    ...{ envAllowlist: [], baseBranch: null, ciProvider: null, ciRepo: null, ciChecks: [] },
  };
  expect(toDraft(settings)).toEqual({ ...FIRST_DRAFT, localBuild: true, minutes: '3' });
});
