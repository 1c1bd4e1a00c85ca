import { readFile } from 'node:fs/promises';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import { listReadAnswers, saveMentions } from '#engine/storage/workspace/visibility-observations.ts';
import { businessOf } from '../directories/business.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { assessAnswer } from './assess-answer.ts';

/**
 * Looks once more for each business in the answers that earlier versions read, which knew it by its name alone. Else it
 * would seem to be named more often from the next check on.
 */
export const judgeAnswersAgain: DueTask = {
  // Earlier versions did it as "judge_answers_again", before they knew the brand terms.
  name: 'judge_answers_by_terms',
  goesOnInDoubt: true,
  isDue: (lastDone) => lastDone === null,
  async run({ service: { stores }, safePoint }) {
    const { workspace, layout } = stores;
    for (const site of listSites(workspace)) {
      const signs = new Set([site.name, site.domain, ...businessOf(workspace, site).phones]);
      for (const answer of listReadAnswers(workspace, site.site_uid)) {
        safePoint();
        const foundBy: string[] = JSON.parse(answer.matched_entities_json);
        // Of a business that was called otherwise then, nobody knows how else that name may be written.
        if (foundBy.some((sign) => !signs.has(sign))) continue;
        const path = evidenceBlobPath(layout, answer.answer_blob_sha256!);
        const text = await readFile(path, 'utf8').catch(() => null);
        // Old evidence may be gone.
        if (text === null) continue;
        const others: string[] = JSON.parse(answer.competitors_json);
        // Then only the list of names had the business, which was taken out of it before it was stored.
        const isListed = answer.mentioned === 1 && foundBy.length === 0;
        const named = isListed ? [...others, site.name] : others;
        saveMentions(workspace, answer.id, assessAnswer(workspace, site, { text, named, cited: null }));
      }
    }
    return {};
  },
};
