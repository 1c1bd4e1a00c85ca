/*
 * Returns the comparison of two periods, by default without the figures of single days, which
 * keeps the answer short.
 */
import { z } from 'zod';
import { siteHistoryInput } from '#shared/history/site-history.ts';
import { madeTool } from '../agent-tool.ts';

export const siteHistory = madeTool({
  about:
    'Two equal periods of a site side by side: Google clicks, visits, AI referrals and what was observed. For an exact date, end the period on it.',
  takes: siteHistoryInput.extend({
    detail: z.enum(['summary', 'daily']).exactOptional().describe('The figures of each day too, or not.'),
  }),
  // `detail` is taken out here because it only shapes the answer: the rest goes to `site.history`
  // as its input.
  async answer({ detail = 'summary', ...input }, ask) {
    const history = await ask('site.history', input);
    if (detail === 'daily') return history;
    const { daily: _previous, ...previous } = history.previous;
    const { daily: _current, ...current } = history.current;
    return { ...history, previous, current };
  },
});
