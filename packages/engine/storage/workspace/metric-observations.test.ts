/*
 * Checks how measured figures are stored one by one, in batches and as passing ones, and how they
 * are read back as a series or as the latest of each kind. Site, date, source, metric and
 * dimension tell figures apart, so the tests vary one or two of these and look at which rows
 * survive.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { startCollectionRun } from './collection-runs.ts';
import {
  getLatestMetrics,
  getMetricSeries,
  type MetricObservationInput,
  upsertMetricObservation,
  upsertMetricObservations,
  upsertPassingMetric,
} from './metric-observations.ts';

/**
 * All readings share one date, source and metric unless a test overrides them, so two plain calls
 * for a site describe the same figure.
 */
function reading(siteUid: string, more: Partial<MetricObservationInput> = {}): MetricObservationInput {
  return { siteUid, observedDate: '2026-12-01', source: 'psi', metricKey: 'lcp_ms', ...more };
}

test('a figure stored again replaces the one before, but keeps its run when none is given', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  const run = startCollectionRun(store, { siteUid: site, runKind: 'daily_free' });
  upsertMetricObservation(store, reading(site, { valueNum: 1, valueText: 'slow', runId: run.id }));
  // The second reading leaves out both valueText and runId, yet they fare differently: the text is
  // cleared, the run stays.
  upsertMetricObservation(store, reading(site, { valueNum: 2.5, provenance: { lab: true } }));
  expect(getMetricSeries(store, site, 'lcp_ms')).toEqual([
    expect.objectContaining({
      value_num: 2.5,
      value_text: null,
      provenance_json: '{"lab":true}',
      run_id: run.id,
    }),
  ]);
});

test('a batch with a figure that is no number stores nothing', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  // The valid figure comes first, so the empty result below shows that it is not kept when a later
  // one fails.
  const batch = [reading(site, { valueNum: 1 }), reading(site, { metricKey: 'cls', valueNum: Number.NaN })];
  expect(() => upsertMetricObservations(store, batch)).toThrow('Non-finite value_num for metric cls.');
  expect(getLatestMetrics(store, site)).toEqual([]);
  expect(upsertMetricObservations(store, [])).toBe(0);
});

test('series and latest figures tell dimensions and sources apart', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  upsertMetricObservations(store, [
    reading(site, { observedDate: '2026-12-03', valueNum: 3 }),
    reading(site, { observedDate: '2026-12-01', valueNum: 1 }),
    reading(site, { observedDate: '2026-12-02', valueNum: 2, dimensionKey: 'mobile' }),
    reading(site, { observedDate: '2026-12-02', valueNum: 9, source: 'crux' }),
  ]);
  const series = (filter?: Parameters<typeof getMetricSeries>[3]) =>
    getMetricSeries(store, site, 'lcp_ms', filter).map((row) => row.value_num);
  // Without a dimensionKey the series mixes all dimensions; an empty one selects only figures that
  // have none, which drops the 2 for mobile.
  expect(series({ source: 'psi' })).toEqual([1, 2, 3]);
  expect(series({ source: 'psi', dimensionKey: '' })).toEqual([1, 3]);
  // Start and end are the same day, so both bounds are inclusive.
  expect(series({ startDate: '2026-12-02', endDate: '2026-12-02', dimensionKey: 'mobile' })).toEqual([2]);

  const latest = getLatestMetrics(store, site).map((row) => row.value_num);
  expect(latest[0]).toBe(9);
  // Of the psi figures without a dimension, 3 is newer than 1 and replaces it, while mobile keeps
  // its own 2. The two are sorted because their order is not part of what is checked.
  expect(latest.slice(1).sort()).toEqual([2, 3]);
  expect(getLatestMetrics(store, site, 'crux')).toHaveLength(1);
});

test('of a figure that only counts until the next one, no more than the last days are kept', () => {
  const store = workspaceStore();
  const [site, other] = [siteIn(store), siteIn(store, { slug: 'other' })];
  // Both rows are dated before all the passing figures, so they would go first if the trimming
  // ignored source or site.
  upsertMetricObservations(store, [reading(site, { source: 'crux' }), reading(other)]);
  // Twenty days are stored, 10 to 29, and only the last seven, 23 to 29, remain.
  for (let day = 10; day < 30; day += 1) {
    upsertPassingMetric(store, reading(site, { observedDate: `2026-12-${day}`, valueNum: day }));
  }
  const days = getMetricSeries(store, site, 'lcp_ms', { source: 'psi' });
  expect(days.map(({ value_num }) => value_num)).toEqual([23, 24, 25, 26, 27, 28, 29]);
  expect(getMetricSeries(store, site, 'lcp_ms', { source: 'crux' })).toHaveLength(1);
  expect(getMetricSeries(store, other, 'lcp_ms')).toHaveLength(1);
});
