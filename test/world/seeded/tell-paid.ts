import { saveEvidence } from '#daemon/evidence/save-evidence.ts';
import { upsertKeywordMetric } from '#engine/storage/spend/keyword-metrics.ts';
import { savePendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { markLedgerEstimate, settleReservation } from '#engine/storage/spend/spend-ledger.ts';
import { listSiteLocations } from '#engine/storage/workspace/places.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { upsertTrackedTarget } from '#engine/storage/workspace/tracked-targets.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { utcDay } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { addressOf } from './business.ts';
import { business } from './businesses.ts';
import { Random } from './random.ts';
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
const RIVALS = [
  'Barwon Pipe & Gas',
  'Enoggera Creek Physio',
  'Corio Bay Plumbing',
  'Top End Auto',
  'Karrinyup Settlements',
];
const WEEKS = [85, 78, 71, 64, 57, 50, 43, 36, 29, 22, 15, 8, 1];
const GRIDS: [slug: string, query: string, best: number][] = [
  ['tidewell-plumbing', 'plumber', 2],
  ['dustrunner-mechanics', 'mobile mechanic', 4],
];
const KM_PER_DEGREE = 111.2;

const PROMPTS: Record<string, [prompt: string, mentioned: number][]> = {
  'tidewell-plumbing': [
    ['Who is a reliable emergency plumber in Geelong?', 0.7],
    ['Which plumber should I call for hot water in Belmont?', 0.4],
  ],
  rosterwren: [['What is a good free roster app for a small café?', 0.55]],
};

/** What was bought from DataForSEO: places in searches and on the map, and the answers of AI assistants. */
export function tellPaid(story: Story): void {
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
    story.on(daysAgo, '06:50', () => tellRanks(story, week / (WEEKS.length - 1)));
  }
  for (const daysAgo of [62, 33, 3]) {
    story.on(daysAgo, '07:20', () => {
      for (const [slug, query, best] of GRIDS) tellGrid(story, slug, query, best + daysAgo / 30);
    });
    story.on(daysAgo, '07:40', () => tellAnswers(story));
  }
  tellDoubts(story);
}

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

function tellRanks(story: Story, progress: number): void {
  const { workspace } = story;
  for (const [slug, tracked] of Object.entries(TRACKED)) {
    const siteUid = story.site(slug).site_uid;
    const costMicros = 2000;
    pay(story, siteUid, 'serp', 'serp/google/organic/task_post', costMicros * tracked.length);
    const observations = tracked.map(([queryText, position, moved]) => {
      const chance = new Random(`${queryText} ${utcDay()}`);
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
        top3Competitors: rivals(chance),
        reusedFromCache: false,
      };
    });
    insertRankObservations(workspace, observations);
  }
}

function rivals(chance: Random): object[] {
  const start = chance.whole(0, RIVALS.length - 1);
  return [1, 2, 3].map((position) => {
    const title = RIVALS[(start + position) % RIVALS.length]!;
    const domain = `${title.toLowerCase().replace(/[^a-z]/g, '')}.example`;
    const rating = Math.round(chance.between(3.9, 5) * 10) / 10;
    return { position, rank_absolute: position, title, domain, rating, reviews: chance.whole(8, 240) };
  });
}

/** The site's place on the map for somebody who stands at each point of a square around it. */
function tellGrid(story: Story, slug: string, queryText: string, best: number): void {
  const { workspace } = story;
  const siteUid = story.site(slug).site_uid;
  const place = listSiteLocations(workspace, siteUid)[0]!;
  const { grid_size: size, grid_radius_km: radius, center_lat: lat, center_lng: lng } = place;
  const chance = new Random(`${slug} ${queryText} ${utcDay()}`);
  const middle = (size - 1) / 2;
  pay(story, siteUid, 'maps_queued', 'serp/google/maps/task_post', size * size * 600);
  joinWrites(workspace.db, () => {
    for (let at = 0; at < size * size; at += 1) {
      const [row, col] = [Math.floor(at / size), at % size];
      const [north, east] = [middle - row, col - middle].map(
        (steps) => (steps * radius) / middle / KM_PER_DEGREE,
      );
      const there = [lat! + north!, lng! + east! / Math.cos((lat! * Math.PI) / 180)];
      const coordinate = there.map((degrees) => degrees.toFixed(6)).join(',');
      const target = upsertTrackedTarget(workspace, {
        ...{ siteUid, queryText, gridRow: row, gridCol: col },
        targetKey: `grid_${siteUid}_${queryText}_${row}_${col}`,
        kind: 'maps_pin',
        locationId: place.id,
        locationCoordinate: coordinate,
        label: `Row ${row + 1}, column ${col + 1}`,
      });
      const distance = Math.hypot(row - middle, col - middle);
      const position = Math.round(best + 3.2 * distance + 1.4 * chance.normal());
      insertRankObservations(workspace, [
        {
          ...{ siteUid, queryText, locationCoordinate: coordinate, costMicros: 600 },
          targetId: target.id,
          observedDate: utcDay(),
          kind: 'maps_pin',
          locationLabel: target.label,
          // Nobody looks further than that.
          rankPos: position > 20 ? null : Math.max(1, position),
          matchedCid: place.gbp_cid,
          ownRating: 4.8,
          ownReviews: 112,
          top3Competitors: rivals(chance),
          reusedFromCache: false,
        },
      ]);
    }
  });
}

async function tellAnswers(story: Story): Promise<void> {
  const { layout } = story.service.context.stores;
  for (const [slug, prompts] of Object.entries(PROMPTS)) {
    const { site_uid: siteUid, name, domain } = story.site(slug);
    const batchId = `batch_${uuidv7()}`;
    for (const [prompt, share] of prompts) {
      for (const engine of ['chatgpt', 'gemini'] as const) {
        pay(story, siteUid, 'llm_visibility', `ai_optimization/${engine}/llm_responses/live`, 12_000);
        for (let sampleIndex = 1; sampleIndex <= 3; sampleIndex += 1) {
          const chance = new Random(`${prompt} ${engine} ${sampleIndex} ${utcDay()}`);
          const mentioned = chance.next() < share;
          const cited = mentioned && chance.next() < 0.5;
          const [rival] = rivals(chance) as [{ title: string; domain: string }];
          const named = mentioned ? `${name} and ${rival.title}` : rival.title;
          const answer = `People often recommend ${named}. Check reviews, and ask for a price before anybody comes.`;
          insertVisibilityObservation(story.workspace, {
            ...{ siteUid, batchId, sampleIndex, engine, prompt, mentioned, cited },
            source: 'dfs_llm_scraper',
            locationCode: 2036,
            matchedEntities: mentioned ? [name] : [],
            citations: [...(cited ? [`https://${domain}/`] : []), `https://${rival.domain}/`],
            competitors: [rival.title],
            answerBlobSha256: await saveEvidence(layout, answer),
          });
        }
      }
    }
  }
}

function pay({ service }: Story, siteUid: string, command: string, endpoint: string, micros: number): void {
  const { dfs } = service.context.stores;
  const ledgerId = reserveSpend(dfs, { siteUid, command, endpoint, estimatedMicros: micros });
  settleReservation(dfs, ledgerId, micros, 'Charged as estimated.');
}

/** Results that wait to be collected, and requests that nobody knows the fate of. */
function tellDoubts(story: Story): void {
  const { dfs } = story.service.context.stores;
  const task = (
    slug: string,
    name: string,
    taskId: string,
    status: 'submitted' | 'ambiguous',
    micros: number,
  ) =>
    savePendingTask(dfs, {
      siteUid: story.site(slug).site_uid,
      cacheKey: `${slug} ${name}`,
      namespace: 'serp_maps',
      taskId,
      endpointPost: 'serp/google/maps/task_post',
      endpointGet: 'serp/google/maps/task_get/advanced',
      paramsJson: '{}',
      receiptTtlDays: status === 'ambiguous' ? 1 : 3,
      estimatedMicros: micros,
      ttlDays: 30,
      status,
    });
  const doubt = (siteUid: string | null, command: string, endpoint: string, micros: number, note: string) => {
    const ledgerId = reserveSpend(dfs, { siteUid, command, endpoint, estimatedMicros: micros });
    markLedgerEstimate(dfs, ledgerId, note);
    return ledgerId;
  };
  story.on(22, '09:31', () =>
    doubt(
      uuidv7(),
      'backlinks_summary',
      'backlinks/summary/live',
      20_000,
      'The service stopped before an answer came.',
    ),
  );
  story.on(8, '14:05', () => {
    const siteUid = story.site('upper-tarrabool-vet').site_uid;
    doubt(
      siteUid,
      'serp',
      'serp/google/organic/live/advanced',
      36_000,
      'The connection closed before a price was sent.',
    );
  });
  story.minutesAgo(840, () => {
    const siteUid = story.site('tidewell-plumbing').site_uid;
    const note = 'The answer never came back within 90 seconds.';
    const ledgerId = doubt(siteUid, 'maps_queued', 'serp/google/maps/task_post', 72_000, note);
    task('tidewell-plumbing', 'grid', `ambiguous:${ledgerId}:1`, 'ambiguous', 72_000);
  });
  story.minutesAgo(200, () => {
    const siteUid = story.site('rosterwren').site_uid;
    const note = 'The answer never came back within 90 seconds.';
    const ledgerId = doubt(
      siteUid,
      'llm_visibility',
      'ai_optimization/chatgpt/llm_responses/live',
      12_000,
      note,
    );
    task('rosterwren', 'answer', `ambiguous:live:${ledgerId}`, 'ambiguous', 12_000);
  });
  story.minutesAgo(170, () => {
    for (const name of ['plumber', 'hot water', 'gas fitter']) {
      task('tidewell-plumbing', name, `12080645-1535-0066-0000-${name.length}`, 'submitted', 1200);
    }
    task('ironmallee-conveyancing', 'conveyancer', '12080646-1535-0066-0000-1', 'submitted', 1200);
  });
}
