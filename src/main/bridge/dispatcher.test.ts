/*
 * Runs the dispatcher on a contract with one call, `greet`, and a handler that each test supplies.
 * The tests follow a call from its refusal before the handler, through what the handler throws, to
 * an answer that breaks the contract. `onError` is a spy, because a refusal must not reach it and
 * a failure must.
 */
import { homedir } from 'node:os';
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { call } from '#bridge/define.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { createDispatcher } from './dispatcher.ts';

/**
 * The input is strict, so an unknown field is refused; the output isn't, so an unknown field is
 * dropped.
 */
const calls = {
  greet: call(
    'Greets.',
    z.strictObject({ name: z.string(), times: z.int().default(1) }),
    z.object({ text: z.string() }),
  ),
};

/**
 * The async wrapper turns what `greet` throws into a rejection, as from a real handler.
 */
function dispatcher(greet: (input: { name: string; times: number }) => unknown) {
  const onError = vi.fn();
  return { onError, dispatch: createDispatcher(calls, { greet: async (input) => greet(input) }, onError) };
}

test('a handler gets the defaults filled in, and the window only what the contract names', async () => {
  const { dispatch } = dispatcher(({ name, times }) => ({ text: `${name} ${times}`, secret: 'x' }));
  expect(await dispatch('greet', { name: 'Ada' })).toEqual({ ok: true, data: { text: 'Ada 1' } });
});

// "constructor" is inherited by every plain object, so it shows that only the contract's own names
// count. An unknown field belongs to no path and is told under "input"; two wrong fields come in
// one message, parted by a semicolon.
test.each([
  ['constructor', {}, 'unknown_call', 'There is no bridge call named "constructor".'],
  [undefined, {}, 'unknown_call', 'There is no bridge call named "undefined".'],
  ['greet', 'Ada', 'invalid_input', 'Operation input must be an object.'],
  ['greet', { name: 'Ada', loud: true }, 'invalid_input', /^greet: input: .*"loud"/],
  ['greet', { name: 1, times: 0.5 }, 'invalid_input', /^greet: name: .*; times: /],
  ['greet', undefined, 'invalid_input', /^greet: name: /],
])('%s with %j is refused before any handler runs', async (name, input, code, message) => {
  const { dispatch, onError } = dispatcher(() => expect.unreachable());
  const expected = typeof message === 'string' ? message : expect.stringMatching(message);
  expect(await dispatch(name, input)).toEqual({ ok: false, error: { code, message: expected } });
  expect(onError).not.toHaveBeenCalled();
});

const away = { reason: 'daemon_unavailable' };

// Details pass only from an `AppError`, an unknown code becomes "internal", and a stack trace in
// the message is cut off. `onError` still gets the very thing that was thrown.
test.each([
  [
    new AppError('storage_unavailable', `No ${homedir()}/x.`, away, `Look in ${homedir()}.`),
    { code: 'storage_unavailable', message: 'No ~/x.', details: away, next: 'Look in ~.' },
  ],
  [new AppError('teapot', 'Short and stout.'), { code: 'internal', message: 'Short and stout.' }],
  [
    { code: 'busy', message: 'Wait.', details: { unvouched: 1 }, next: 'Later.' },
    { code: 'busy', message: 'Wait.', next: 'Later.' },
  ],
  [
    new TypeError('Nothing there.\n    at greet (/app/greet.js:1:2)'),
    { code: 'internal', message: 'Nothing there.', next: expect.any(String) },
  ],
])('what a handler throws reaches the window in plain words: %s', async (thrown, error) => {
  const { dispatch, onError } = dispatcher(() => {
    throw thrown;
  });
  expect(await dispatch('greet', { name: 'Ada' })).toEqual({ ok: false, error });
  expect(onError).toHaveBeenCalledWith('greet', thrown);
});

test('an answer outside the contract is a fault of ours, and is told as one', async () => {
  const { dispatch, onError } = dispatcher(() => ({ text: 5 }));
  const message = expect.stringMatching(/^greet returned data outside its contract: text: /);
  expect(await dispatch('greet', { name: 'Ada' })).toEqual({
    ok: false,
    error: { code: 'internal', message },
  });
  expect(onError).toHaveBeenCalledWith('greet', expect.objectContaining({ message }));
});
