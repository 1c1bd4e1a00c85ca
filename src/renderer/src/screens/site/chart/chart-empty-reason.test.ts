/*
 * Checks the reason an empty chart gives, one table row per case. The first row has an error and
 * no site, which holds the error to being told before the site is looked at.
 */
import { expect, test } from 'vitest';
import { chartEmptyReason } from './chart-empty-reason.ts';

const linked = { gsc_property: 'sc-domain:acme.example' };

test.each([
  [{ finalDataDate: null, error: { message: 'No.' } }, undefined, 'Could not load the chart: No.'],
  [{ finalDataDate: null }, undefined, null],
  [{ finalDataDate: '2026-12-05' }, { gsc_property: null }, 'is not connected'],
  [{ finalDataDate: null }, linked, 'Nothing has been collected'],
  [{ finalDataDate: '2026-12-05' }, linked, 'The latest final day collected is 5 Dec 2026.'],
])('the chart of %o on %o has nothing to draw', (days, site, reason) => {
  const told = chartEmptyReason(days, site);
  // Null has to match exactly, while the other reasons need only contain the expected words.
  if (reason === null) expect(told).toBeNull();
  else expect(told).toContain(reason);
});
