/*
 * Follows a site's sources through `activateSource` and checks which figures each source can then
 * read. A property either adopts the unassigned source, brings back a retired one or starts a new
 * one, and reads without a source id go to the current one. The last tests cover the notice given
 * to watchers and the refusal of a source that belongs to another site.
 */
import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { watchChanges } from '../changes.ts';
import { getDailySiteTotals } from './daily-figures.ts';
import { replaceSitePartition } from './partitions.ts';
import { activateSource, getCurrentSource, listSources, readSourceId } from './sources.ts';

const DOMAIN = 'sc-domain:example.com.au';
const PREFIX = 'https://example.com.au/';

test('a change of property starts a new history and a change back takes up the old one', () => {
  const store = temporaryWarehouse();
  // Blank counts as no property, and this site has no source yet that could stay current.
  expect(activateSource(store, 'site', '  ')).toEqual({ source: null, changed: false, adopted: false });

  const first = activateSource(store, 'site', ` ${DOMAIN} `, '2026-01-01T00:00:00Z');
  expect(first).toMatchObject({
    changed: true,
    adopted: false,
    source: { property: DOMAIN, property_kind: 'domain', created_at: '2026-01-01T00:00:00Z' },
  });
  // Matches the trimmed property that was stored, so nothing is written and the same row comes
  // back.
  expect(activateSource(store, 'site', DOMAIN)).toEqual({ ...first, changed: false });

  expect(activateSource(store, 'site', PREFIX).source).toMatchObject({ property_kind: 'url_prefix' });
  // Properties are compared letter by letter: another case makes a source of its own and retires
  // the one before.
  expect(activateSource(store, 'site', PREFIX.toUpperCase()).changed).toBe(true);
  // The retired row is made current again, with its old id and creation time, instead of a second
  // row for the same property.
  expect(activateSource(store, 'site', DOMAIN)).toEqual({ ...first, changed: true });
  expect(activateSource(store, 'site', null)).toEqual({ ...first, changed: false });
  expect(
    listSources(store, 'site').map(({ property, retired_at }) => [property, retired_at !== null]),
  ).toEqual([
    [DOMAIN, false],
    [PREFIX.toUpperCase(), true],
    [PREFIX, true],
  ]);
});

test('figures from before the property was known stay with the source that adopts it, and only with that one', () => {
  const store = temporaryWarehouse();
  const write = (date: string) =>
    replaceSitePartition(store, {
      siteUid: 'site',
      date,
      dataState: 'final',
      anchorKind: 'page',
      row: { clicks: 1, impressions: 2, position: 3 },
    });
  write('2026-01-01');
  write('2026-01-02');
  // The writes named no source and the site had none, so both days hang on one unassigned source.
  const unassigned = getCurrentSource(store, 'site')!;
  expect(listSources(store, 'site')).toEqual([unassigned]);

  // Adoption fills in the property on the same row. Its id stays, which is why both days can still
  // be read below.
  const adopted = activateSource(store, 'site', DOMAIN);
  expect(adopted).toEqual({
    changed: true,
    adopted: true,
    source: { ...unassigned, property: DOMAIN, property_kind: 'domain' },
  });
  expect(getDailySiteTotals(store, 'site')).toHaveLength(2);

  // Unassigned figures meet a property that the site had before: the two histories stay apart.
  store.db.exec(`UPDATE gsc_sources SET retired_at = '2026-01-03T00:00:00Z'`);
  // With its only source retired, the site gets a second, unassigned one for this day.
  write('2026-01-04');
  const later = readSourceId(store, 'site')!;
  // No adoption here, since the property already has a row: the unassigned source is retired and
  // the old one becomes current.
  expect(activateSource(store, 'site', DOMAIN)).toMatchObject({ changed: true, adopted: false });
  expect(getDailySiteTotals(store, 'site').map(({ date }) => date)).toEqual(['2026-01-01', '2026-01-02']);
  // The day written in between is reached only by the id of its own source.
  expect(getDailySiteTotals(store, 'site', { sourceId: later })).toHaveLength(1);
});

test("a site's first property is told to whoever watches the warehouse", () => {
  const store = temporaryWarehouse();
  const told: unknown[] = [];
  watchChanges(store.db, (changes) => told.push(...changes));
  activateSource(store, 'site', DOMAIN);
  expect(told).toEqual([{ table: 'gsc_sources', siteUid: 'site' }]);
});

test("another site's source is refused, for reading and for writing", () => {
  const store = temporaryWarehouse();
  const { source } = activateSource(store, 'other', DOMAIN);
  const sourceId = source!.source_id;
  const refusal = expect.objectContaining({
    code: 'invalid_input',
    message: `GSC source ${sourceId} does not belong to site site.`,
  });
  expect(() => readSourceId(store, 'site', sourceId)).toThrow(refusal);
  expect(() =>
    replaceSitePartition(store, {
      siteUid: 'site',
      sourceId,
      date: '2026-01-01',
      dataState: 'final',
      anchorKind: 'page',
    }),
  ).toThrow(refusal);
  // The refusal comes before a source would be added, so the failed write leaves none behind.
  expect(listSources(store, 'site')).toEqual([]);
});
