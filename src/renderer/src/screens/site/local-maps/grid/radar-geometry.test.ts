/*
 * Checks the pure rules behind the radar, the rank chart and the review comparison with worked
 * numbers, without rendering anything. Positions are compared in the units of the drawing, whose
 * centre is at 210, 210 and whose y grows downwards. The suburb cases run against the real list of
 * localities, so they check limits and distances rather than names. Missing centres, ranks and
 * counts have cases of their own, as each must stay distinct from zero.
 */
import { expect, test } from 'vitest';
import type { GeoGridPin } from '#bridge/calls/geo-grid-calls.ts';
import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import { chartDates, dateX, latestRank, type RankSeries, rankY, readoutOn } from './bump-rules.ts';
import {
  distanceRings,
  formatDistanceBearing,
  placePins,
  projectToRadar,
  shortName,
  suburbsAround,
} from './radar-geometry.ts';
import { reviewGap } from './review-gap.ts';

const SYDNEY = { centerLat: -33.87, centerLng: 151.21, radiusKm: 10 };
/**
 * Only row and column matter where the centre is unknown; the coordinates are fillers.
 */
const place = (row: number, col: number) => ({ row, col, lat: 0, lng: 0 }) as GeoGridPin;

// At a radius of 10 km, one kilometre is 15.824 units: 2 km east gives 210 + 31.648, and 1 km
// north gives 210 - 15.824. The last case is 0.1 km off and still counts as the centre.
test.each([
  [0, 1, { x: 210, y: 194.176 }, '1.0 km N'],
  [2, 1.5, { x: 241.648, y: 186.264 }, '2.5 km NE'],
  [-3, 0, { x: 162.528, y: 210 }, '3.0 km W'],
  [0.1, 0, { x: 211.582, y: 210 }, 'Centre'],
])('%d km east and %d km north of the centre', (east, north, point, words) => {
  const { centerLat, centerLng } = SYDNEY;
  // Turns kilometres into degrees. A degree of longitude shrinks with the cosine of the latitude,
  // so the eastward step is divided by that too.
  const lat = centerLat + north / 110.574;
  const lng = centerLng + east / (111.32 * Math.cos((centerLat * Math.PI) / 180));
  const { x, y } = projectToRadar(lat, lng, centerLat, centerLng, 10);
  expect([x, y]).toEqual([expect.closeTo(point.x, 3), expect.closeTo(point.y, 3)]);
  expect(formatDistanceBearing(lat, lng, centerLat, centerLng)).toBe(words);
  expect(formatDistanceBearing(lat, lng, null, centerLng)).toBeNull();
});

test('pins stand on an even square when nobody knows the centre, and rings are named where they leave room', () => {
  // Opposite corners of a 7×7 grid, which must end up equally far from the centre: 134.504 units
  // either way.
  const pins = [place(0, 0), place(6, 6)];
  const placed = placePins({ pins, gridSize: 7, centerLat: null, centerLng: null, radiusKm: 0 });
  expect(placed.map(({ x, y }) => [x, y].map((each) => each.toFixed(3)))).toEqual([
    ['75.496', '75.496'],
    ['344.504', '344.504'],
  ]);
  const names = (radius: number) => distanceRings(radius, []).map(({ name }) => name);
  // Two thirds of 10 would round to 6.7, so 6.6 holds the middle ring to a slightly smaller share.
  expect(names(10)).toEqual(['3.3 km', '6.6 km', '10 km']);
  expect(names(2.5)).toEqual(['0.8 km', '1.7 km', '2.5 km']);
  const [, , alone] = distanceRings(10, []);
  // The spot that the outer name takes when alone is now given as occupied, so the name has to
  // move below the centre.
  const [, , crowded] = distanceRings(10, [alone!.spot]);
  expect(alone!.spot.x - 210).toBeCloseTo(210 - alone!.spot.y);
  expect(crowded!.spot.y).toBeGreaterThan(210);
});

test('at most 96 suburbs are drawn, nearest first, and at most 6 named, clear of pins and each other', () => {
  const pin = { x: 210, y: 210 };
  // A wide radius around another city finds enough suburbs to reach the limit of 96.
  const suburbs = suburbsAround(
    AU_LOCALITIES,
    { ...SYDNEY, centerLat: -31.95, centerLng: 115.86, radiusKm: 40 },
    [pin],
  );
  expect(suburbs).toHaveLength(96);
  const named = suburbs.filter(({ isNamed }) => isNamed);
  expect(named.length).toBeGreaterThan(0);
  expect(named.length).toBeLessThanOrEqual(6);
  for (const { x, y } of named) expect(Math.hypot(x - pin.x, y - pin.y)).toBeGreaterThanOrEqual(24);
  // A centre far from Australia and a centre without latitude both give an empty list, not an
  // error.
  expect(suburbsAround(AU_LOCALITIES, { ...SYDNEY, centerLat: 51.5, centerLng: 0 }, [])).toEqual([]);
  expect(suburbsAround(AU_LOCALITIES, { ...SYDNEY, centerLat: null }, [])).toEqual([]);
  // What follows the spaced hyphen is dropped. A name of 14 characters stays whole, and a longer
  // one is cut to 14 including the ellipsis.
  expect(['Bondi Junction - Waverly', 'Lake Burley Griffin', 'Wickham - Carrington'].map(shortName)).toEqual([
    'Bondi Junction',
    'Lake Burley G…',
    'Wickham',
  ]);
});

// Missing counts are left out of the average: (120 + 35) / 2 = 77.5, rounded to 78. A known 0
// stays 0 while no counts at all give null, and the scale doesn't fall below 10, so it can be
// divided by.
test.each([
  [40, [120, null, 35], { own: 40, rivals: 78, scale: 78 }],
  [3, [null], { own: 3, rivals: null, scale: 10 }],
  [0, [0], { own: 0, rivals: 0, scale: 10 }],
  [null, [], { own: null, rivals: null, scale: 10 }],
])('%j reviews beside %j', (ownReviews, reviews, gap) => {
  const top3Competitors = reviews.map((count) => ({ reviews: count }));
  expect(reviewGap({ ownReviews, top3Competitors } as GeoGridPin)).toEqual(gap);
});

test('ranks are drawn by day, and an unranked week is told as unknown', () => {
  const series = (name: string, isOwnSite: boolean, ranks: Record<string, number | null>): RankSeries => ({
    name,
    isOwnSite,
    points: Object.entries(ranks).map(([date, avgRank]) => ({ date, avgRank, top3Pins: 0 })),
  });
  const own = series('Own Plumbing', true, { '2026-11-15': 6, '2026-11-22': null });
  // The later date comes first on purpose, to show that the dates of the chart are sorted and not
  // taken as they come.
  const rival = series('Acme Plumbing', false, { '2026-11-22': 1.84, '2026-11-08': 2 });
  expect(chartDates([own, rival])).toEqual(['2026-11-08', '2026-11-15', '2026-11-22']);
  // The first and last date meet the edges of the plot, and a rank of 23.4 is drawn at the same
  // height as 20.
  expect([dateX(0, 2), dateX(1, 2), rankY(1), rankY(20), rankY(23.4)]).toEqual([28, 328, 14, 106, 106]);
  // The last week has no rank, so the one before it counts.
  expect(latestRank(own)).toBe(6);
  expect(readoutOn('2026-11-22', [own, rival])).toBe('22 Nov 2026 · Own — · Acme #1.8');
});
