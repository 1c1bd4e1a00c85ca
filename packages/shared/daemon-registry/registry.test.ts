/*
 * Checks that the built registry follows the name list's order, reuses the output schemas and
 * comes out frozen.
 */
import { expect, test } from 'vitest';
import { daemonOutputSchemas } from './daemon-output-schemas.ts';
import { DAEMON_METHOD_NAMES } from './method-names.ts';
import { buildRegistry } from './registry.ts';

test('tells everything about every method, in order, and cannot be changed', () => {
  const registry = buildRegistry();
  expect(Object.keys(registry)).toEqual(DAEMON_METHOD_NAMES);
  // Key order counts here: `define` writes its own three keys first, then spreads the flags.
  expect(Object.keys(registry['backup.verify'])).toEqual([
    'method',
    'input',
    'output',
    'readOnly',
    'longRunning',
    'ownerOnly',
  ]);
  expect(registry['sites.delete']).toMatchObject({
    method: 'sites.delete',
    readOnly: false,
    longRunning: true,
    ownerOnly: true,
  });
  expect(registry['sites.delete'].output).toBe(daemonOutputSchemas['sites.delete']);
  // Freezing is shallow, so map and entry are checked separately.
  expect([registry, registry['sites.delete'], DAEMON_METHOD_NAMES].every(Object.isFrozen)).toBe(true);
});
