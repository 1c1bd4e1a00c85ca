import { saveEvidence } from '#daemon/evidence/save-evidence.ts';
import type { BoughtBatch } from '#daemon/visibility/bought-batches.ts';
import { markIntentDispatched, recordDispatchIntent } from '#engine/storage/spend/dispatch-intents.ts';
import { claimIntentEntry } from '#engine/storage/spend/intent-entries.ts';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { settleReservation } from '#engine/storage/spend/spend-ledger.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import { utcDay } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { Random } from './random.ts';
import { type Rival, rivals } from './rivals.ts';
import type { Story } from './story.ts';

const PROMPTS: Record<string, [prompt: string, mentioned: number][]> = {
  'tidewell-plumbing': [
    ['Who is a reliable emergency plumber in Geelong?', 0.7],
    ['Which plumber should I call for hot water in Belmont?', 0.4],
  ],
  rosterwren: [['What is a good free roster app for a small café?', 0.55]],
};

const ENGINES = ['chatgpt', 'gemini'] as const;
const SAMPLES = 3;
const SAMPLE_MICROS = 4000;

/** What AI assistants answered when they were asked who to call. The first batch was made to see what that costs. */
export function tellAnswers(story: Story): void {
  for (const daysAgo of [62, 33, 3]) story.on(daysAgo, '07:40', () => tellBatch(story, daysAgo === 62));
}

async function tellBatch(story: Story, isCostProofRun: boolean): Promise<void> {
  const { layout } = story.service.context.stores;
  for (const [slug, prompts] of Object.entries(PROMPTS)) {
    const { site_uid: siteUid, name, domain } = story.site(slug);
    const batchId = `batch_${uuidv7()}`;
    const batch: BoughtBatch = {
      ...{ batchId, isCostProofRun, promptCount: prompts.length, expected: SAMPLES, cacheHits: 0 },
      total: prompts.length * ENGINES.length * SAMPLES,
      languageCode: 'en',
      forceWebSearch: true,
    };
    for (const [prompt, share] of prompts) {
      for (const engine of ENGINES) {
        payForAnswers(story, siteUid, engine, prompt, batch);
        for (let sampleIndex = 1; sampleIndex <= SAMPLES; sampleIndex += 1) {
          const chance = new Random(`${prompt} ${engine} ${sampleIndex} ${utcDay()}`);
          const mentioned = chance.next() < share;
          const cited = mentioned && chance.next() < 0.5;
          const [rival] = rivals(chance) as [Rival];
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

function payForAnswers(
  { service }: Story,
  siteUid: string,
  engine: (typeof ENGINES)[number],
  prompt: string,
  batch: BoughtBatch,
): void {
  const { dfs } = service.context.stores;
  const intentId = `intent_${uuidv7()}`;
  const endpoint = `ai_optimization/${engine}/llm_responses/live`;
  const estimatedMicros = SAMPLES * SAMPLE_MICROS;
  const entries = Array.from({ length: SAMPLES }, (_, index) => ({
    cacheKey: `${engine} ${prompt} ${batch.batchId}`,
    sampleIndex: index + 1,
    estimatedMicros: SAMPLE_MICROS,
  }));
  recordDispatchIntent(dfs, {
    action: 'llm_visibility',
    intent: {
      intentId,
      siteUid,
      endpoint,
      estimatedMicros,
      entries,
      namespace: `llm_${engine}`,
      mode: 'live',
    },
    context: batch,
    entryContexts: entries.map(() => null),
  });
  const ledgerId = reserveSpend(dfs, {
    ...{ siteUid, endpoint, estimatedMicros, intentId },
    command: 'llm_visibility',
  });
  settleReservation(dfs, ledgerId, estimatedMicros, 'Charged as estimated.');
  markIntentDispatched(dfs, intentId, {
    actualMicros: estimatedMicros,
    entryOutcomes: entries.map(() => 'fetched'),
  });
  for (const index of entries.keys()) claimIntentEntry(dfs, intentId, index);
}
