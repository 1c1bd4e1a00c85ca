/*
 * Reviews one page, or the opportunity that the review picks, and adds the call that would repeat
 * it later.
 */
import { z } from 'zod';
import { addDays } from '#shared/calendar-day.ts';
import { madeTool, siteUid } from '../agent-tool.ts';

export const opportunityWatch = madeTool({
  about:
    "The site's strongest search opportunity, or how one page does, with the call that looks at it again. Schedules nothing.",
  takes: z.strictObject({
    siteUid,
    path: z.string().min(1).max(2_048).exactOptional().describe('A page of the site, such as "/services".'),
  }),
  async answer(input, ask) {
    const review = await ask('site.opportunityReview', input);
    const { slug, path, through, freezeUntil } = review;
    // If figures reach 9 March, the next look is due once they reach 16 March. A null `path` is
    // left out of the arguments, because the input takes a string or nothing.
    return {
      review,
      again: {
        /** A week that shares no day with the one compared here. */
        onceFiguresReach: through && addDays(through, 7),
        notBefore: freezeUntil,
        tool: 'opportunity_watch',
        arguments: { site: slug, ...(path !== null && { path }) },
      },
    };
  },
});
