/*
 * Each test starts a daemon world, fills its stores through daemon calls or storage helpers, and
 * reads the report back with `reports.preview`. What comes back is held against SQL on the stores,
 * against the timeline and the release list, or against figures worked out by hand from made-up
 * daily clicks. Unless a test sets the clock, the hand-made dates count from 8 December 2026,
 * which makes November the last full month. Much of what is checked is the difference between
 * null, for what isn't known, and zero, for what was measured.
 */
import { expect, test } from 'vitest';
import { all, get } from '#engine/storage/query.ts';
import { upsertLeadReceipt } from '#engine/storage/workspace/lead-receipts.ts';
import { setReleaseReadiness } from '#engine/storage/workspace/releases.ts';
import { addSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { sum } from '#shared/sum.ts';
import { collectedSite } from '#test/judgements/collected-site.ts';
import type { MadeUpSite } from '#test/judgements/made-up-site.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test('every figure is that of the stores, and of the other lenses for the same days', async () => {
  const { call, service } = await startWorld({ seeded: true });
  const { workspace, gsc } = service.context.stores;
  const { sites } = await call('sites.list');
  for (const { site_uid: siteUid, name } of sites) {
    const { data } = await call('reports.preview', { siteUid, month: '2026-10' });
    // October in Melbourne has an hour less than its days.
    const asked = { siteUid, from: '2026-09-30T14:00:00Z', to: '2026-10-31T13:00:00Z' };
    // The end is exclusive: an enquiry at exactly 13:00Z on 31 October is already one of 1
    // November in Melbourne.
    const inOctober = 'site_uid = :siteUid AND received_at >= :from AND received_at < :to';
    // A NULL verdict would be in neither count, since comparing it with 'spam' gives NULL and not
    // true.
    const counted = get<{ received: number; won: number }>(
      workspace.db,
      `SELECT count(*) FILTER (WHERE client_verdict <> 'spam') AS received,
         count(*) FILTER (WHERE client_verdict = 'won') AS won FROM lead_receipts WHERE ${inOctober}`,
      asked,
    )!;
    // Amounts in different currencies are never added up, so there is a row for each currency. A
    // won job without a value counts as won above but is missing from `jobs` here.
    const value = all(
      workspace.db,
      `SELECT currency_code AS currency, sum(job_value_cents) AS cents, count(*) AS jobs FROM lead_receipts
       WHERE ${inOctober} AND client_verdict = 'won' AND job_value_cents IS NOT NULL GROUP BY currency_code`,
      asked,
    );
    const { current } = data.enquiries;
    // Where enquiries aren't counted the report must say null, as a zero would read as a month
    // without any.
    const isTracked = current.status === 'counted';
    // The name goes into both sides so that a failure tells which site it was.
    expect([name, current.received, current.won, current.wonValue]).toEqual([
      name,
      isTracked ? counted.received : null,
      isTracked ? counted.won : null,
      value,
    ]);

    // The range has to reach back past 1 October, or the sum below would lack the first days of
    // the month.
    const { timeline } = await call('site.timeline', { siteUid, rangeDays: 100 });
    // Days without a figure drop out here, so an empty list means that nothing is known, while a
    // list of zeros still sums to 0.
    const clicks = timeline
      .filter(({ date }) => date.startsWith('2026-10'))
      .flatMap(({ gscClicks }) => gscClicks ?? []);
    // SQL's sum is NULL over no rows, which matches the null of the report. The highest
    // `source_id` is taken so that the days of two sources aren't added together.
    const stored = get<{ clicks: number | null }>(
      gsc.db,
      `SELECT sum(clicks) AS clicks FROM gsc_daily_site
       WHERE site_uid = :siteUid AND date LIKE '2026-10-%' AND anchor_kind = 'property'
         AND source_id = (SELECT max(source_id) FROM gsc_sources WHERE site_uid = :siteUid)`,
      { siteUid },
    )!;
    expect([name, data.search.current.clicks]).toEqual([name, clicks.length > 0 ? sum(clicks) : null]);
    expect([name, data.search.current.clicks]).toEqual([name, stored.clicks]);

    const { verdictCards } = await call('releases.list', { siteUid });
    // Cards are found by label, so this relies on labels being unique within a seeded site.
    // Without evidence the report's side is undefined, and a null on the card would not match it.
    for (const { label, evidence, verdict } of data.releases) {
      const card = verdictCards.find((each) => each.label === label)!;
      expect([verdict, evidence?.preClicks, evidence?.postClicks]).toEqual([
        card.verdict,
        card.preClicks,
        card.postClicks,
      ]);
    }
  }
});

test('a report says what is known of its month, and why something is not', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  // Five days of October were never collected, and one of those that were had no searches.
  const day = (date: string) =>
    date.startsWith('2026-10-0') && date > '2026-10-04' ? null : { clicks: date === '2026-10-20' ? 0 : 10 };
  // Fifty days up to 4 December begin on 16 October, so November is whole and October has 16 known
  // days.
  const siteUid = searchedSite(
    stores,
    'north',
    { last: '2026-12-04', count: 50, day },
    { time_zone: 'Australia/Sydney' },
  );
  const log = (releaseDate: string, label: string) =>
    call('releases.manage', { action: 'log', siteUid, releaseDate, label, notes: 'Not for the client.' });
  // This is logged before the release of 9 November, yet expected after it: the report goes by
  // release date. The release of 1 December lies outside the month and must not appear at all.
  await log('2026-11-30', 'Last');
  // The escape is a character that turns the direction of the text. It must be gone from the label
  // in the report.
  await log('2026-11-09', 'Measured\u202E');
  await log('2026-12-01', 'Next month');
  // Null is passed on as it is, because a default applies to undefined alone. A note without a
  // site also shows in this site's report.
  const note = (date: string, text: string, clientVisible: boolean, site: string | null = siteUid) =>
    call('annotations.save', { siteUid: site, date, text, clientVisible });
  await note('2026-11-30', 'New \u202E\u0007van', true);
  await note('2026-11-02', 'Phones were down', true, null);
  await note('2026-11-05', 'Owes us money', false);
  await note('2026-12-01', 'Later', true);
  // The space and the line break around the text are expected to be trimmed away.
  await call('reports.saveNote', { siteUid, month: '2026-11', note: ' Thank you.\n' });

  const preview = (asked: Omit<DaemonInput<'reports.preview'>, 'siteUid'> = {}) =>
    call('reports.preview', { siteUid, ...asked });
  // With neither month nor days, `periodAsked` takes the month before today's, here November.
  const { data, noteMonth } = await preview();
  expect(noteMonth).toBe('2026-11');
  // November is 30 days of 10 clicks, thus 300. October is 15 days of 10 and the zero of the 20th,
  // thus 150 over 16 known days: a measured zero counts as known. The timeline notes run from
  // oldest to newest, without the one hidden from clients and the one of December. An array must
  // match in length here, so an extra note would fail.
  expect(data).toMatchObject({
    period: { label: 'November 2026', timeZone: 'Australia/Sydney' },
    note: 'Thank you.',
    enquiries: {
      current: { received: null, note: expect.stringContaining('exported reports leave them out') },
    },
    timelineNotes: [
      { date: '2026-11-02', text: 'Phones were down' },
      { date: '2026-11-30', text: 'New van' },
    ],
    search: {
      current: { clicks: 300, knownDays: 30, totalDays: 30 },
      previous: { clicks: 150, knownDays: 16, totalDays: 31 },
      dataThrough: '2026-12-04',
      note: 'Some days are missing, so these totals are not directly comparable.',
    },
  });
  // Fourteen days of 10 clicks give 140 on both sides of 9 November, so nothing can be concluded.
  // For the release of 30 November the figures stop at 4 December, so it has a date to wait for in
  // place of evidence.
  expect(data.releases).toMatchObject([
    {
      label: 'Measured',
      verdict: 'inconclusive',
      evidence: { windowDays: 14, preClicks: 140, postClicks: 140 },
    },
    { label: 'Last', verdict: null, readyDate: '2026-12-17', evidence: null },
  ]);
  // Nobody has signed the verdict on 'Measured', so its evidence goes along with it. `readyDate`
  // stays null too, unlike that of a release still waiting for figures.
  const { data: signedOnly } = await preview({ includeDraftVerdicts: false });
  expect(signedOnly.releases[0]).toMatchObject({ verdict: null, readyDate: null, evidence: null });

  // January lies before the first collected day, so its clicks are null and not 0.
  const { data: old } = await preview({ month: '2026-01' });
  expect(old.search).toMatchObject({
    current: { clicks: null, impressions: null, knownDays: 0, totalDays: 31 },
    note: 'No figures from Google have been collected for January 2026.',
  });
  // The seven days include today, 8 December, and so begin on the 2nd. The note is that of the
  // month in which they end.
  const week = await preview({ rangeDays: 7 });
  expect(week).toMatchObject({
    noteMonth: '2026-12',
    data: { period: { start: '2026-12-02', end: '2026-12-08' } },
  });
  // Saving a note of nothing but spaces takes the earlier one away.
  await call('reports.saveNote', { siteUid, month: '2026-11', note: '  ' });
  expect((await preview()).data.note).toBeNull();
  // January 2027 has not begun on this clock, and 4000 days are beyond the 366 that `periodAsked`
  // allows.
  await expect(preview({ month: '2027-01' })).rejects.toMatchObject({ code: 'invalid_input' });
  await expect(preview({ rangeDays: 4000 })).rejects.toMatchObject({ code: 'invalid_input' });
});

test('a client whose site moved to another domain reads of no month without visits', async () => {
  const { call, service } = await startWorld();
  // Until 9 November visits and showings are multiplied by 0, as if the domain were not yet in
  // use.
  const moved: MadeUpSite = {
    ...{ slug: 'north', kind: 'trade', clicks: 20, pages: { '/': 1 } },
    changes: [{ from: '2026-09-01', to: '2026-11-09', times: 0, shown: 0 }],
  };
  const siteUid = collectedSite(service.context.stores, moved, { first: '2026-09-01', last: '2026-12-04' });
  const searches = async (month: string) => (await call('reports.preview', { siteUid, month })).data.search;
  // The days of October are there, but all with zeros before the site's first visits. They must
  // count as unknown, or the client would read of a month without visits.
  expect(await searches('2026-10')).toMatchObject({
    current: { clicks: null, knownDays: 0 },
    note: 'No figures from Google have been collected for October 2026.',
  });
  // Known days run from 10 to 30 November, which makes 21.
  expect(await searches('2026-11')).toMatchObject({
    current: { clicks: expect.any(Number), knownDays: 21 },
    previous: { clicks: null },
    note: expect.stringContaining('No figures from Google have been collected for October 2026.'),
  });
});

test('a client reads why a site lacks visits since it moved, and nothing of where its home page leads', async () => {
  const { call, clock, service } = await startWorld();
  const { stores } = service.context;
  clock.set('2027-02-03T03:00:00Z');
  // Both sites get a home page that ends at another address, so the course of their clicks is what
  // tells them apart.
  const noteOf = (slug: string, day: (date: string) => { clicks: number }) => {
    const siteUid = searchedSite(stores, slug, { last: '2027-01-31', count: 130, day });
    const finalUrl = `https://${slug}-casino.example/`;
    const checkedAt = '2027-02-03T03:05:00Z';
    addSiteCheck(stores.workspace, { siteUid, checkedAt, finalUrl, vantage: 'here', outcome: 'ok' });
    return async (month: string) => (await call('reports.preview', { siteUid, month })).data.search.note;
  };
  // Clicks stop from 10 December on, so November is untouched, December is hit in part and January
  // as a whole.
  const ofMoved = noteOf('north', (date) => ({ clicks: date < '2026-12-10' ? 20 : 0 }));
  const ofHacked = noteOf('south', () => ({ clicks: 20 }));
  const moved = "Google counts the visits at the site's present address apart, so they are left out.";
  // The note is compared as a whole, so the address that the home page leads to can't slip into
  // it.
  expect(await ofMoved('2026-11')).toBeNull();
  expect(await ofMoved('2026-12')).toBe(moved);
  expect(await ofMoved('2027-01')).toBe(moved);
  // The visits of this site go on as before, so the other address alone must not bring up the
  // note.
  expect(await ofHacked('2027-01')).toBeNull();
});

test('a client reads in everyday words what was done', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  // Three pieces of work in one label: the leading 'Repair: ' goes, the same word further on
  // stays, and the technical phrase is put in plain words.
  const label =
    'Repair: New prices, Repair: Menu is broken, Consolidate cannibalisation for "plumber geelong"';
  await call('releases.manage', { action: 'log', siteUid, label, releaseDate: '2026-11-09' });
  const { releases } = (await call('reports.preview', { siteUid, month: '2026-11' })).data;
  expect(releases).toMatchObject([
    { label: 'New prices, Repair: Menu is broken, One page instead of several for "plumber geelong"' },
  ]);
});

test('no client reads what the visits beside it belie, or what nobody has looked at', async () => {
  const { call, service } = await startWorld();
  // The releases are of 9 November, so the higher figure begins on the day after.
  const doubled = (date: string) => (date > '2026-11-09' ? 40 : 20);
  const siteWhere = (slug: string, others: (date: string) => number) =>
    searchedSite(service.context.stores, slug, {
      last: '2026-12-04',
      count: 60,
      // '/new' and '/twice' double, while '/old' falls from 40 to 20 clicks a day.
      day: (date) => ({
        pages: {
          '/': others(date),
          '/new': doubled(date),
          '/twice': doubled(date),
          '/old': 60 - doubled(date),
        },
      }),
    });
  // The home page stays at 200 here, so the rise of '/new' stands out. On the busy site it goes
  // from 200 to 400, doubling along with it.
  const north = siteWhere('north', () => 200);
  const busy = siteWhere('busy', (date) => 10 * doubled(date));
  const log = async (siteUid: string, page: string, verdict?: 'worked' | 'inconclusive') => {
    const release = { siteUid, label: `${page} ${verdict ?? ''}`, affectedPrefixes: [page] };
    const { release: logged } = await call('releases.manage', {
      action: 'log',
      releaseDate: '2026-11-09',
      ...release,
    });
    // Signing needs the id that logging returned, so it has to come second.
    if (verdict) await call('releases.manage', { action: 'sign_off_verdict', releaseId: logged.id, verdict });
  };
  // A label without a verdict ends in a space, hence the trim. Missing evidence reads as
  // undefined.
  const told = async (siteUid: string) =>
    (await call('reports.preview', { siteUid, month: '2026-11' })).data.releases.map(
      ({ label, verdict, evidence }) => [label.trim(), verdict, evidence?.postClicks],
    );
  await log(north, '/new');
  await log(north, '/old', 'worked');
  await log(north, '/twice');
  await log(north, '/twice', 'inconclusive');
  // '/new' has 14 days of 40 clicks, thus 560. '/old' was signed as 'worked' though its visits
  // halved, so the client reads 'inconclusive'. Two releases of the same day share '/twice', so
  // neither shows figures and the unsigned one has no verdict.
  expect(await told(north)).toEqual([
    ['/new', 'worked', 560],
    ['/old worked', 'inconclusive', undefined],
    ['/twice', null, undefined],
    ['/twice inconclusive', 'inconclusive', undefined],
  ]);
  // Signed before all weeks were in, of which the other release has its share.
  const { releases } = await call('releases.list', { siteUid: north });
  const early = releases.find(({ label }) => label === '/twice inconclusive')!;
  // This puts the signed release back to a state in which its figures are not final.
  setReleaseReadiness(service.context.stores.workspace, early.id, { isFinal: false, readyDate: null });
  expect((await told(north)).at(-1)).toEqual(['/twice inconclusive', 'inconclusive', undefined]);
  // Every page there is visited twice as often, so that it isn't known what the release did.
  await log(busy, '/new');
  expect(await told(busy)).toEqual([['/new', null, undefined]]);
});

test('the last full month is that of the place, also when its clocks have changed', async () => {
  const { call, clock, service } = await startWorld();
  const { workspace } = service.context.stores;
  // One enquiry a minute before each month ends in Auckland, whose summer time began in September, and one as it ends.
  const siteUid = siteIn(workspace, { time_zone: 'Pacific/Auckland' });
  // At the same moment it is still September in Perth, so the two sites must get different months.
  const far = siteIn(workspace, { time_zone: 'Australia/Perth' });
  for (const receivedAt of [
    '2026-08-31T11:59:00Z',
    '2026-08-31T12:00:00Z',
    '2026-09-30T10:59:00Z',
    '2026-09-30T11:00:00Z',
  ]) {
    upsertLeadReceipt(workspace, { siteUid, receivedAt });
  }
  // It is 00:30 on 1 October in Auckland with summer time. By its winter offset it would be 23:30
  // on 30 September, and the last full month would be August.
  clock.set('2026-09-30T11:30:00Z');
  const { data } = await call('reports.preview', { siteUid });
  expect(data.period).toMatchObject({ label: 'September 2026', start: '2026-09-01', end: '2026-09-30' });
  // August ends at 12:00Z and September, an hour ahead by then, at 11:00Z. The first enquiry is
  // thus August's, the next two are September's and the last is October's.
  expect([data.enquiries.current.received, data.enquiries.previous.received]).toEqual([2, 1]);
  expect((await call('reports.preview', { siteUid: far })).data.period.label).toBe('August 2026');
});
