import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { LONGEST_MS } from '#test/support/patience.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { everyDay } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld } from '#test/world/world.ts';
import { collectFigures } from '../collect/collect-figures.ts';

test('an owner abroad who was counted as Australian gets all his visits, for as long as he had some', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const { call, clock, google, service } = world;
  const search = { query: 'plumber', page: 'https://kiwi.co.nz/', impressions: 10, position: 2 };
  const { searchConsole } = google;
  searchConsole.properties.push({
    siteUrl: 'sc-domain:kiwi.co.nz',
    searches: everyDay('2026-06-01', '2026-12-31', [
      { ...search, country: 'aus', clicks: 1 },
      { ...search, country: 'nzl', clicks: 9 },
    ]),
  });
  const { site } = await call('sites.create', {
    ...{ slug: 'kiwi', name: 'Kiwi', domain: 'kiwi.co.nz', url: 'https://kiwi.com/' },
    ...{ gscProperty: 'sc-domain:kiwi.co.nz', countryCode: 'aus' },
  });
  const siteUid = site.site_uid;
  await call('runs.gscBackfill', { siteUid, months: 4 });
  const shown = async () => {
    const { gscCoverage } = await call('site.timeline', { siteUid });
    const [row] = (await call('portfolio.list')).rows;
    const { filterScope, coveredFrom, missingDays } = gscCoverage;
    return [filterScope, coveredFrom, missingDays, row!.gsc_clicks_prev_28d, row!.gsc_clicks_28d];
  };
  const asAustralian = ['country:aus', '2026-08-08', 0, 28, 28];
  expect(await shown()).toEqual(asAustralian);

  // Earlier versions went by the country alone, whatever the address.
  run(service.context.stores.workspace.db, `UPDATE sites SET url = 'https://kiwi.co.nz/'`, {});
  expect(await shown()).toEqual(asAustralian);
  const answer = searchConsole.answer.bind(searchConsole);
  let asked = 0;
  searchConsole.answer = (...request) => {
    asked += 1;
    return asked > 100 ? refusals.searchQuota() : answer(...request);
  };
  await call('runs.runDue');
  expect(await shown()).toEqual(asAustralian);

  searchConsole.answer = answer;
  await clock.sleep(3_600_000);
  const { job } = await call('runs.runDue', { async: true });
  await call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS });
  expect(await shown()).toEqual(['unfiltered', '2026-08-08', 0, 280, 280]);
});
