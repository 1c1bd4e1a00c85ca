/*
 * Guards the registry of methods: that the names, input schemas and flags agree, and how many
 * methods fall into each input group. The fixed counts and the list of long reads must be updated
 * on purpose when a method is added or its input changes.
 */
import { expect, test } from 'vitest';
import { daemonInputSchemas } from './daemon-input-schemas.ts';
import { DAEMON_METHOD_FLAGS, isDaemonMethod } from './daemon-methods.ts';
import { DAEMON_METHOD_NAMES } from './method-names.ts';

const inputs = DAEMON_METHOD_NAMES.map((method) => daemonInputSchemas[method]);

test('every method has its flags, and only three are reads that take long', () => {
  // Sorting both sides makes this a comparison of names, not of order. toSorted() copies, which
  // matters because DAEMON_METHOD_NAMES is frozen and an in-place sort would throw.
  expect(Object.keys(DAEMON_METHOD_FLAGS).toSorted()).toEqual(DAEMON_METHOD_NAMES.toSorted());
  const longReads = DAEMON_METHOD_NAMES.filter((method) => {
    const { readOnly, longRunning } = DAEMON_METHOD_FLAGS[method];
    return readOnly && longRunning;
  });
  // filter() keeps registry order, so this list must follow it as well.
  expect(longReads).toEqual(['jobs.wait', 'backup.verify', 'workOrders.wait']);
});

test('17 methods take nothing, 26 take a record that may be absent, the others need one', () => {
  const fits = (value: unknown) => inputs.filter((input) => input.safeParse(value).success);
  expect(fits(undefined)).toHaveLength(17 + 26);
  // An empty record separates the two groups: of the 43 inputs that accept undefined, 26 also
  // accept {}, and the remaining 17 take nothing at all.
  expect(
    inputs.filter((input) => input.safeParse(undefined).success && input.safeParse({}).success),
  ).toHaveLength(26);
  expect(fits(null)).toEqual([]);
});

test('every method that can answer before its work is done is marked as long-running', () => {
  const takeAsync = DAEMON_METHOD_NAMES.filter((method) => {
    // Probes each schema with async alone. A missing siteUid does not rule a method out, because
    // that issue has a path; an unknown key or a refusal of the whole value does.
    const refusal = daemonInputSchemas[method].safeParse({ async: true }).error;
    return !refusal?.issues.some((issue) => issue.code === 'unrecognized_keys' || issue.path.length === 0);
  });
  expect(takeAsync).toHaveLength(17);
  // Checked in one direction only: jobs.wait is long-running yet refuses async.
  expect(takeAsync.filter((method) => !DAEMON_METHOD_FLAGS[method].longRunning)).toEqual([]);
});

test('knows a method by its name only', () => {
  expect(isDaemonMethod('sites.get')).toBe(true);
  // The first three are names that plain objects inherit, so a lookup that follows the prototype
  // chain would wrongly accept them. 'sites' is only the beginning of real names.
  expect(['constructor', '__proto__', 'toString', 'sites', ''].filter(isDaemonMethod)).toEqual([]);
});
