/*
 * Checks the wording and tone of detectors and the text of reachability checks, without rendering
 * anything.
 */
import { expect, test } from 'vitest';
import { checkText, detectorBadge, detectorTone } from './alert-words.ts';

test.each([
  ['failed', 2, 'fail', '2 open'],
  ['failed', 0, 'warn', 'Failed'],
  ['ran', 0, 'pass', 'Quiet'],
  ['never', 0, 'neutral', 'Not run yet'],
] as const)(
  'a detector that %s, with %i open alerts, is shown as %s: %s',
  (status, openAlerts, tone, label) => {
    // Tone and badge are compared together, since both must let open alerts override the status:
    // "failed" with 2 open is "fail" and "2 open", with 0 it is "warn" and "Failed".
    const detector = { status, openAlerts };
    expect([detectorTone(detector), detectorBadge(detector)]).toEqual([tone, label]);
  },
);

test.each([
  ['ok', 200, 'OK (200)'],
  ['ok', null, 'OK'],
  ['http_status', 503, 'HTTP 503'],
  ['http_status', null, 'Error status'],
  ['too_many_redirects', null, 'too many redirects'],
])('a check that ended in %s with the status %j reads %s', (outcome, httpStatus, text) => {
  expect(checkText(outcome, httpStatus)).toBe(text);
});
