/*
 * Combines the open entries of the named sites with their ranked reviews, fetched side by side,
 * into one order of work. Urgent entries stand apart from the ranking, since they don't come from
 * search figures.
 */
import { z } from 'zod';
import { madeTool, siteUids } from '../agent-tool.ts';
import { openEntries, urgentOf } from './open-entries.ts';
import { rankReviews } from './rank-reviews.ts';

export const nextBestAction = madeTool({
  about:
    'What to do first on the named sites: whatever is urgent, such as a site that is down, then the one check of their pages most worth making, the others after it, and what has to wait. Reads saved data only.',
  takes: z.strictObject({ siteUids }),
  async answer({ siteUids }, ask) {
    const [entries, { open, held }] = await Promise.all([
      openEntries(siteUids, ask),
      rankReviews(siteUids, ask),
    ]);
    // With no open review, `first` is null and `others` is empty.
    const [first = null, ...others] = open;
    return { urgent: urgentOf(entries), first, others, held };
  },
});
