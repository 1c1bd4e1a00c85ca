import { homedir } from 'node:os';
import { expect, test } from 'vitest';
import { AppError, SpendCapError } from './app-error.ts';
import { describeOsError } from './os-error.ts';

test('an envelope carries only what there is to say, and hides the home folder in the message', () => {
  const path = `${homedir()}/drumel`;
  expect(new AppError('busy', `${path} is busy.`, {}, '').toEnvelope()).toEqual({
    ok: false,
    error: { code: 'busy', message: '~/drumel is busy.' },
  });
  const error = new AppError('busy', 'It is busy.', { path }, `Close ${path}.`);
  expect(error.toEnvelope().error).toEqual({
    code: 'busy',
    message: 'It is busy.',
    details: { path },
    next: `Close ${path}.`,
  });
  expect(AppError.fromBody(error.toEnvelope().error)).toEqual(error);
});

test('an error without a next step has no such field', () => {
  expect('next' in new AppError('busy', 'It is busy.')).toBe(false);
});

test('a spend cap says how to go on, unless told otherwise', () => {
  expect(new SpendCapError('Too much.')).toMatchObject({
    name: 'SpendCapError',
    code: 'spend_cap',
    next: 'Run with dryRun: true to inspect estimated cost or raise the configured spend cap.',
  });
  expect(new SpendCapError('Too much.', {}, 'Wait.').next).toBe('Wait.');
});

test.each([
  [{ code: 'EDQUOT' }, 'The drive holding the workspace is full. Free up disk space and try again.'],
  [new AppError('ENOSPC', `${homedir()} is full.`), '~ is full.'],
  [new Error(`Lost ${homedir()}/x`), 'Lost ~/x'],
  [undefined, 'undefined'],
])('%o in one sentence', (thrown, sentence) => {
  expect(describeOsError(thrown)).toBe(sentence);
});
