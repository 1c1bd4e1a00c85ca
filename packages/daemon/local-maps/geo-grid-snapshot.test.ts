import { expect, test } from 'vitest';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { upsertSiteLocation } from '#engine/storage/workspace/site-locations.ts';
import { deleteTrackedTarget, upsertTrackedTarget } from '#engine/storage/workspace/tracked-targets.ts';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { gridPoints } from '../paid/price/grid-points.ts';
import { geoGridSnapshot } from './geo-grid-snapshot.ts';
import { layoutName, pinKey } from './grid-layout.ts';
import { saveRivalRanks } from './rival-ranks.ts';

const CENTRE = { centerLat: -32, centerLng: 115.9, gridRadiusKm: 10 };
const ACME = { position: 1, title: 'Acme', domain: 'acme.example', rating: 4.6, reviews: 35 };
/** First at one point, and nowhere else among the three. */
const LUCKY = { ...ACME, title: 'Lucky', domain: 'lucky.example' };
const THIRD = { ...ACME, position: 3, title: 'Third', domain: 'third.example' };
const OWN = { rank_absolute: 2, title: 'Own', domain: 'book.own.example', rating: null };

/** A grid of 5 × 5 points, 0.02 degrees apart, with a rank for each; answers the tracked points. */
function storeGrid(
  workspace: ReturnType<typeof workspaceStore>,
  siteUid: string,
  observedDate: string,
  rankAt: (row: number, col: number) => number | null,
  queryText = 'plumber',
): number[] {
  return Array.from({ length: 25 }, (_, at) => {
    const [row, col] = [Math.floor(at / 5), at % 5];
    const locationCoordinate = `${(-31.96 - 0.02 * row).toFixed(6)},${(115.86 + 0.02 * col).toFixed(6)},15z`;
    const target = upsertTrackedTarget(workspace, {
      ...{ siteUid, queryText, locationCoordinate, gridRow: row, gridCol: col },
      targetKey: `${queryText} ${at}`,
      kind: 'maps_pin',
    });
    insertRankObservations(workspace, [
      {
        ...{ siteUid, queryText, locationCoordinate, observedDate, kind: 'maps_pin', targetId: target.id },
        rankPos: rankAt(row, col),
        top3Competitors: at === 24 ? [LUCKY] : [ACME, OWN, THIRD],
      },
    ]);
    return target.id;
  });
}

test('a grid is told by its own points, also once the business has moved and the search is tracked no more', () => {
  const workspace = workspaceStore();
  const gsc = temporaryWarehouse();
  const siteUid = siteIn(workspace, { url: 'https://own.example/', name: 'Own' });
  const empty = geoGridSnapshot({ workspace, gsc }, { siteUid });
  expect(empty).toMatchObject({ pins: [], top3HitCount: null, avgRank: null, selectedDate: null });
  expect(empty).toMatchObject({ centerLat: null, radiusKm: 10, competitorHistory: [] });

  upsertSiteLocation(workspace, {
    siteUid,
    label: 'New shop',
    ...CENTRE,
    centerLat: -33,
    isSabHiddenAddress: true,
  });
  storeGrid(workspace, siteUid, '2026-11-08', () => null);
  storeGrid(workspace, siteUid, '2026-11-15', () => 25);
  // Two checks on one day: the later holds.
  storeGrid(workspace, siteUid, '2026-11-22', () => 1);
  const targets = storeGrid(workspace, siteUid, '2026-11-22', (row, col) => (row === 0 ? col + 2 : null));
  storeGrid(workspace, siteUid, '2026-11-18', () => 1, 'drains');
  const lucky = () =>
    geoGridSnapshot({ workspace, gsc }, { siteUid }).competitorHistory.find(({ name }) => name === 'Lucky')!
      .points;
  expect(lucky()).toMatchObject([{}, {}, { avgRank: 3.88 }]);
  for (const at of targets.keys()) {
    const point = { siteUid, observedDate: '2026-11-22', targetKey: `plumber ${at}` };
    saveRivalRanks(workspace, point, new Map([['lucky.example', at === 24 ? 1 : 11]]));
  }
  expect(lucky()).toMatchObject([{}, {}, { avgRank: 10.6, top3Pins: 1 }]);
  for (const id of targets) deleteTrackedTarget(workspace, id);

  const latest = geoGridSnapshot({ workspace, gsc }, { siteUid });
  expect(latest).toMatchObject({
    selectedQuery: 'plumber',
    availableQueries: ['drains', 'plumber'],
    availableDates: ['2026-11-08', '2026-11-15', '2026-11-22'],
    selectedDate: '2026-11-22',
    ...{ gridSize: 5, radiusKm: 4.4, centerLat: -32, centerLng: 115.9, isSabHiddenAddress: true },
    ...{ totalPins: 25, top3HitCount: 2, top10HitCount: 5, avgRank: 17.6 },
  });
  expect(latest.pins.map(({ row, col }) => row * 5 + col)).toEqual([...Array(25).keys()]);
  expect(latest.pins[4]).toMatchObject({ lat: -31.96, lng: 115.94, rankPos: 6 });
  expect(latest.pins[24]).toMatchObject({ lat: -32.04, lng: 115.94, rankPos: null });
  expect(latest.pins[0]!.top3Competitors).toEqual([
    ACME,
    { position: 2, title: 'Own', domain: 'book.own.example', rating: null, reviews: null },
    THIRD,
  ]);
  expect(latest.competitorHistory).toMatchObject([
    {
      name: 'Own',
      isOwnSite: true,
      points: [{ avgRank: null }, { avgRank: null }, { avgRank: 17.6, top3Pins: 2 }],
    },
    { name: 'Acme', isOwnSite: false, points: [{}, {}, { date: '2026-11-22', avgRank: 1.8 }] },
    { name: 'Third', points: [{}, {}, { avgRank: 3.72, top3Pins: 24 }] },
    { name: 'Lucky', points: [{}, {}, { avgRank: 3.88, top3Pins: 1 }] },
  ]);

  // Beyond the twentieth place nobody looks.
  const before = geoGridSnapshot({ workspace, gsc }, { siteUid, observedDate: '2026-11-20' });
  expect(before).toMatchObject({ selectedDate: '2026-11-15', avgRank: null, top3HitCount: 0 });
  const other = geoGridSnapshot(
    { workspace, gsc },
    { siteUid, queryText: 'drains', observedDate: '2026-11-22' },
  );
  expect(other).toMatchObject({ selectedDate: '2026-11-18', avgRank: 1, top3HitCount: 25 });
  const stranger = upsertSiteLocation(workspace, { siteUid: siteIn(workspace), label: 'Elsewhere' });
  expect(() => geoGridSnapshot({ workspace, gsc }, { siteUid, locationId: stranger.id })).toThrow(
    'not on this site',
  );
});

/** Points of a grid around a place, with the site's rank at each and who else is there. */
function checkGrid(
  workspace: ReturnType<typeof workspaceStore>,
  siteUid: string,
  observedDate: string,
  { lat, lng = 115.9, radiusKm, size = 5 }: { lat: number; lng?: number; radiusKm: number; size?: 5 | 7 },
  at: (place: number) => { rankPos: number | null; others: object[] },
): void {
  const layout = { centerLat: lat, centerLng: lng, gridSize: size, radiusKm };
  for (const [place, { coordinate, row, col }] of gridPoints(layout).entries()) {
    const { rankPos, others } = at(place);
    const { id } = upsertTrackedTarget(workspace, {
      ...{ siteUid, queryText: 'plumber', kind: 'maps_pin', gridRow: row, gridCol: col },
      targetKey: pinKey(siteUid, 'plumber', { layout: layoutName(layout), row, col }),
    });
    insertRankObservations(workspace, [
      {
        ...{ siteUid, observedDate, rankPos, queryText: 'plumber', kind: 'maps_pin', targetId: id },
        ...{ locationCoordinate: coordinate, top3Competitors: others },
      },
    ]);
  }
}

test('who is missing at a point stands below all others there, and in the sea nobody is missing', () => {
  const workspace = workspaceStore();
  const gsc = temporaryWarehouse();
  const siteUid = siteIn(workspace, { url: 'https://own.example/', name: 'Own' });
  const area = { lat: -32, radiusKm: 10 };
  const check = (day: string, at: Parameters<typeof checkGrid>[4]) => {
    checkGrid(workspace, siteUid, day, area, at);
    const { avgRank, competitorHistory } = geoGridSnapshot({ workspace, gsc }, { siteUid });
    return [avgRank, competitorHistory.find(({ name }) => name === 'Acme')?.points.at(-1)?.avgRank];
  };
  const everywhere = [ACME];
  expect(check('2026-11-01', () => ({ rankPos: 12, others: everywhere }))).toEqual([12, 1]);
  // Out at 16 of 25 points.
  const loss = check('2026-11-08', (place) => ({ rankPos: place < 9 ? 7 : null, others: everywhere }));
  expect(loss).toEqual([(9 * 7 + 16 * 21) / 25, 1]);
  // Five points in the sea, and five where nobody else is.
  const coast = check('2026-11-15', (place) => ({
    rankPos: place < 5 ? null : 1,
    others: place < 10 ? [] : everywhere,
  }));
  expect(coast).toEqual([1, (5 * 21 + 15) / 20]);
  expect(check('2026-11-22', () => ({ rankPos: null, others: everywhere }))).toEqual([null, 1]);
});

test('the chart joins the grids of one area, also when two towns are checked on the same day', () => {
  const workspace = workspaceStore();
  const gsc = temporaryWarehouse();
  const siteUid = siteIn(workspace, { url: 'https://own.example/', name: 'Own' });
  const check = (day: string, area: Parameters<typeof checkGrid>[3], rankPos: number) =>
    checkGrid(workspace, siteUid, day, area, () => ({ rankPos, others: [ACME] }));
  const shownOn = (observedDate: string) =>
    geoGridSnapshot({ workspace, gsc }, { siteUid, observedDate }).competitorHistory[0]!.points.map(
      ({ date, avgRank }) => `${date.slice(8)}: ${avgRank}`,
    );
  const town = { lat: -32, radiusKm: 10 };
  check('2026-11-01', town, 1);
  check('2026-11-02', { ...town, radiusKm: 20 }, 9);
  check('2026-11-08', town, 2);
  check('2026-11-08', { ...town, lat: -33 }, 8);
  // Another size over the same area, and a centre that was set right by a few streets.
  check('2026-11-15', { ...town, lat: -32.005, size: 7 }, 3);
  expect(shownOn('2026-11-15')).toEqual(['01: 1', '08: 2', '15: 3']);
  expect(shownOn('2026-11-08')).toEqual(['08: 8']);
  expect(shownOn('2026-11-02')).toEqual(['02: 9']);
});
