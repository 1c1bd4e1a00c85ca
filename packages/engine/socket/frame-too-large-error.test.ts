/*
 * Sends the error through its wire form and back, then tries forms with parts missing or foreign.
 */
import { expect, test } from 'vitest';
import { DaemonFrameTooLargeError } from './frame-too-large-error.ts';

test('an error that crossed the socket is in our own words again', () => {
  const error = new DaemonFrameTooLargeError('response', 9.5 * 1024 ** 2, undefined, 'sites.list');
  expect(error.message).toBe(
    'The sites.list response was 9.5 MiB, over the 8.0 MiB limit for one daemon message.',
  );
  // The altered message must not survive: the text is built anew from the details.
  expect(DaemonFrameTooLargeError.fromWire({ ...error.toEnvelope().error, message: 'Other words.' })).toEqual(
    error,
  );
});

test('what the other end left out has its plain meaning, and other errors stay what they are', () => {
  // An unknown direction counts as a response, a missing size as 0 and a missing limit as the
  // default.
  const details = { reason: 'frame_too_large', direction: 'upload' };
  expect(DaemonFrameTooLargeError.fromWire({ code: 'invalid_input', message: '', details })).toMatchObject({
    direction: 'response',
    frameBytes: 0,
    limitBytes: 8_388_608,
    message: 'The response was 0.0 MiB, over the 8.0 MiB limit for one daemon message.',
  });
  // The reason alone isn't enough; the code must match as well.
  expect(DaemonFrameTooLargeError.fromWire({ code: 'conflict', message: '', details })).toBeNull();
  expect(DaemonFrameTooLargeError.fromWire({ code: 'invalid_input', message: '' })).toBeNull();
});
