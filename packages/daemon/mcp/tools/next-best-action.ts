import { z } from 'zod';
import { madeTool, siteUids } from '../agent-tool.ts';
import { rankReviews } from './rank-reviews.ts';

export const nextBestAction = madeTool({
  about:
    'The one check most worth making among the named sites, the others after it, and what has to wait. Reads saved data only.',
  takes: z.strictObject({ siteUids }),
  async answer({ siteUids }, ask) {
    const { open, held } = await rankReviews(siteUids, ask);
    const [first = null, ...others] = open;
    return { first, others, held };
  },
});
