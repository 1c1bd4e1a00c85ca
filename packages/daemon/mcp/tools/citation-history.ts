/*
 * Fetches a site's stored AI answers, has `compareBatches` set the latest batch of each question
 * beside the one before, and returns the comparison without the single answers. The input is
 * repeated in the result, so the site stays named beside its questions.
 */
import { z } from 'zod';
import { type AnswerBatch, citationHistory as compareBatches } from '#shared/visibility/citation-history.ts';
import { madeTool, siteUid } from '../agent-tool.ts';

export const citationHistory = madeTool({
  about:
    'How often AI assistants linked to the site and named it, and which sites they cited: question by question, the latest batch of answers beside the one before.',
  takes: z.strictObject({ siteUid }),
  async answer(input, ask) {
    const { samples } = await ask('visibility.list', input);
    // A question with no earlier batch keeps its empty `previous` instead of failing in
    // `withoutAnswers`.
    const questions = compareBatches(input.siteUid, samples).map(({ current, previous, ...question }) => ({
      ...question,
      current: withoutAnswers(current),
      previous: previous && withoutAnswers(previous),
    }));
    return { ...input, questions };
  },
});

/** They can be read one by one, with `query` and `evidence_read`. */
function withoutAnswers({ samples: _samples, ...batch }: AnswerBatch) {
  return batch;
}
