import { saveEvidence } from '#daemon/evidence/save-evidence.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import { utcDay } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { pay } from './pay.ts';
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

/** What AI assistants answered when they were asked who to call. */
export function tellAnswers(story: Story): void {
  for (const daysAgo of [62, 33, 3]) story.on(daysAgo, '07:40', () => tellBatch(story));
}

async function tellBatch(story: Story): Promise<void> {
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
