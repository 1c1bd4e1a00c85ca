/*
 * Tells three months of rank history: weekly places in Google searches and three readings of a map
 * grid. The queries are added on day 92, before the first purchase on day 85, and from then on
 * each scheduled day books its cost and writes its observations straight to the workspace. Chance
 * is seeded by query or place and mostly by the day, so a rerun on the same dates gives the same
 * numbers.
 */
import { saveRivalRanks } from '#daemon/local-maps/rival-ranks.ts';
import { gridPoints } from '#daemon/paid/price/grid-points.ts';
import { upsertKeywordMetric } from '#engine/storage/spend/keyword-metrics.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import { upsertTrackedTarget } from '#engine/storage/workspace/tracked-targets.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { utcDay } from '#shared/stored-time.ts';
import { addressOf } from './business.ts';
import { business } from './businesses.ts';
import { pay } from './pay.ts';
import { Random } from './random.ts';
import { ranksBehind, rivals, withPage } from './rivals.ts';
import type { Story } from './story.ts';

/** Searches whose place is bought once a week, with where the site stands and how far it moved in three months. */
const TRACKED: Record<string, [query: string, position: number | null, moved: number][]> = {
  'tidewell-plumbing': [
    ['plumber belmont', 4, 3],
    ['emergency plumber geelong', 3, 6],
    ['hot water repairs geelong', 11, -1],
    ['blocked drain newtown', 7, 0],
  ],
  'wattlebank-physiotherapy': [
    ['physio ashgrove', 6, -2],
    ['dry needling brisbane', 17, -9],
    ['sports physio bardon', 5, 0],
  ],
  'ironmallee-conveyancing': [
    ['conveyancer subiaco', 8, 9],
    ['settlement agent perth', null, 0],
  ],
  'dustrunner-mechanics': [['mobile mechanic darwin', 5, 2]],
};
/**
 * Oldest first and seven days apart. The order matters, because the index becomes the progress:
 * day 85 gives 0 and day 1 gives 1.
 */
const WEEKS = [85, 78, 71, 64, 57, 50, 43, 36, 29, 22, 15, 8, 1];
/**
 * The last number is the place at the middle of the grid, before drift and noise are added.
 */
const GRIDS: [slug: string, query: string, best: number][] = [
  ['tidewell-plumbing', 'plumber', 2],
  ['dustrunner-mechanics', 'mobile mechanic', 4],
];

/** Places in searches and on the map, as they were bought. */
export function tellRanks(story: Story): void {
  story.on(92, '10:20', async () => {
    for (const [slug, tracked] of Object.entries(TRACKED)) {
      const siteUid = story.site(slug).site_uid;
      const queries = tracked.map(([query]) => query);
      await story.owner('trackedQueries.add', { siteUid, queries, kinds: ['serp_google'] });
      for (const keyword of queries) tellDemand(story, siteUid, keyword);
    }
    for (const [slug, query] of GRIDS) {
      const { site_uid: siteUid } = story.site(slug);
      await story.owner('trackedQueries.add', { siteUid, queries: [query], kinds: ['maps_grid'] });
    }
  });
  for (const [week, daysAgo] of WEEKS.entries()) {
    story.on(daysAgo, '06:50', () => tellWeek(story, week / (WEEKS.length - 1)));
  }
  for (const daysAgo of [62, 33, 3]) {
    story.on(daysAgo, '07:20', () => {
      // The drift makes older readings worse: for "plumber" the middle starts at about 4.1 on day
      // 62 and reaches 2.1 on day 3.
      for (const [slug, query, best] of GRIDS) tellGrid(story, slug, query, best + daysAgo / 30);
    });
  }
}

/**
 * Seeded by the keyword alone, so a search has the same demand on whatever day it is told.
 */
function tellDemand({ service }: Story, siteUid: string, keyword: string): void {
  const chance = new Random(keyword);
  const noData = chance.next() < 0.1;
  upsertKeywordMetric(service.context.stores.dfs, {
    keyword,
    siteUid,
    locationCode: 2036,
    searchVolume: chance.pick([20, 40, 70, 110, 210, 390, 720]),
    keywordDifficulty: chance.whole(4, 38),
    cpc: Math.round(chance.between(3, 29) * 100) / 100,
    mainIntent: 'transactional',
    noData,
  });
}

function tellWeek(story: Story, progress: number): void {
  const { workspace } = story;
  for (const [slug, tracked] of Object.entries(TRACKED)) {
    const siteUid = story.site(slug).site_uid;
    const costMicros = 2000;
    // One payment covers all queries of the site, while each observation carries its own share:
    // four queries cost 8000 micros, 2000 for each.
    pay(story, siteUid, 'serp', 'serp/google/organic/task_post', costMicros * tracked.length);
    const observations = tracked.map(([queryText, position, moved]) => {
      // The draws below share this generator in turn, so adding or moving one changes the values
      // drawn after it.
      const chance = new Random(`${queryText} ${utcDay()}`);
      // The shift shrinks to nothing by the last week. "emergency plumber geelong" with 3 and 6
      // goes from about 9 to 3, while a negative move such as 17 and -9 falls from about 8 to 17.
      // Null stays null: the site was not found.
      const rankPos =
        position === null
          ? null
          : Math.max(1, Math.round(position + moved * (1 - progress) + 0.7 * chance.normal()));
      const aioPresent = chance.next() < 0.4;
      return {
        ...{ siteUid, queryText, rankPos, costMicros, aioPresent },
        observedDate: utcDay(),
        kind: 'serp_google' as const,
        locationLabel: 'Australia',
        matchedUrl: rankPos === null ? null : addressOf(business(slug)),
        aioCited: aioPresent ? chance.next() < 0.3 : null,
        top3Competitors: rivals(chance).map(withPage),
        reusedFromCache: false,
      };
    });
    insertRankObservations(workspace, observations);
  }
}

/** The site's place on the map for somebody who stands at each point of a square around it. */
function tellGrid(story: Story, slug: string, queryText: string, best: number): void {
  const { workspace } = story;
  const siteUid = story.site(slug).site_uid;
  // The site needs a location with a center before the first grid day; the first one listed is
  // used.
  const place = listSiteLocations(workspace, siteUid)[0]!;
  // Any stored size other than 7 is treated as 5.
  const gridSize = place.grid_size === 7 ? 7 : 5;
  const points = gridPoints({
    gridSize,
    radiusKm: place.grid_radius_km,
    centerLat: place.center_lat!,
    centerLng: place.center_lng!,
  });
  const chance = new Random(`${slug} ${queryText} ${utcDay()}`);
  const middle = (gridSize - 1) / 2;
  pay(story, siteUid, 'maps_queued', 'serp/google/maps/task_post', points.length * 600);
  joinWrites(workspace.db, () => {
    for (const { row, col, coordinate } of points) {
      // The target comes first, since the rival ranks need its key and the observation its id. The
      // key is made of site, query, row and column without the day, so later readings belong to
      // the same point.
      const target = upsertTrackedTarget(workspace, {
        ...{ siteUid, queryText, gridRow: row, gridCol: col },
        targetKey: `grid_${siteUid}_${queryText}_${row}_${col}`,
        kind: 'maps_pin',
        locationId: place.id,
        locationCoordinate: coordinate,
        label: `Row ${row + 1}, column ${col + 1}`,
      });
      const distance = Math.hypot(row - middle, col - middle);
      // The place worsens by 3.2 for each step from the middle. A corner of a 5 by 5 grid is 2.83
      // steps away, so with a best of 2.1 it gets about 11 before the noise.
      const position = Math.round(best + 3.2 * distance + 1.4 * chance.normal());
      // Nobody looks further than that.
      const rankPos = position > 20 ? null : Math.max(1, position);
      const leaders = rivals(chance, rankPos);
      const point = { siteUid, observedDate: utcDay(), targetKey: target.target_key };
      // A generator of its own keeps the sequence of chance untouched, so the places at later
      // points don't depend on how many numbers are drawn here.
      saveRivalRanks(workspace, point, ranksBehind(leaders, new Random(`${coordinate} ${utcDay()}`)));
      insertRankObservations(workspace, [
        {
          ...{ siteUid, queryText, locationCoordinate: coordinate, costMicros: 600 },
          targetId: target.id,
          observedDate: utcDay(),
          kind: 'maps_pin',
          locationLabel: target.label,
          rankPos,
          matchedCid: place.gbp_cid,
          ownRating: 4.8,
          ownReviews: 112,
          top3Competitors: leaders,
          reusedFromCache: false,
        },
      ]);
    }
  });
}
