/*
 * Runs one table of results through `desktopTestSentence` and checks the tone and the wording of
 * each. A row names just the fields that differ from a common base result.
 */
import { expect, test } from 'vitest';
import type { DesktopTest } from './daemon-registry/outputs/alert-delivery.ts';
import { desktopTestSentence } from './desktop-test-sentence.ts';

/**
 * The undecided case: sent, but with `allowed` null, so an empty row ends in the tone "warn".
 */
const SENT: DesktopTest = {
  outcome: 'sent',
  reason: null,
  allowed: null,
  shownAs: 'Drumel',
  notifier: 'available',
  desktopEnabled: true,
};

// The "constructor" row guards the table lookup: a plain object inherits that name, and a bare
// index would put a function into the sentence.
test.each<[Partial<DesktopTest>, tone: string, text: RegExp]>([
  [{ allowed: true, reason: 'setting_unreadable' }, 'pass', /^Sent as Drumel\. The system says .* now\.$/],
  [{ allowed: true, shownAs: 'Windows PowerShell' }, 'pass', /now\. It shows under Windows PowerShell/],
  [{ reason: 'setting_unreadable', shownAs: null }, 'warn', /^Sent, but Windows .* for Drumel in Windows/],
  [{}, 'warn', /^Sent as Drumel\. The system does not say .* appeared\.$/],
  [
    { outcome: 'turned_off', reason: 'DisabledByGroupPolicy' },
    'fail',
    /notifications are turned off by a policy set on this computer \(DisabledByGroupPolicy\)\. Turn/,
  ],
  [{ outcome: 'turned_off', reason: 'constructor' }, 'fail', /are turned off \(constructor\)\. Turn/],
  [{ outcome: 'turned_off' }, 'fail', /are turned off\. Turn/],
  [{ outcome: 'not_supported', reason: 'no_session_bus' }, 'fail', /^Not shown: there is no desktop session/],
  [{ outcome: 'not_supported', reason: 'no_screen' }, 'fail', /^Not shown: no_screen\./],
  [
    { outcome: 'failed', desktopEnabled: false },
    'fail',
    /\(no reason given\)\. Desktop notifications are off/,
  ],
])('a test that ended with %o is told in the tone "%s"', (result, tone, text) => {
  // The row is spread last so that its fields win over the base.
  expect(desktopTestSentence({ ...SENT, ...result })).toEqual({ tone, text: expect.stringMatching(text) });
});
