/*
 * Estimates what a site's near-miss pages would earn at better positions. The radar supplies the
 * target positions and the thresholds, the quick wins supply the rows, and both go through the
 * shared impact model: rows to pages, pages to one cohort, and the cohort to an estimate for each
 * target.
 */
import { z } from 'zod';
import { impactCohort, impactEstimate, impactTargets, radarPages } from '#shared/search/impact-model.ts';
import { madeTool, siteUid } from '../agent-tool.ts';

export const impactForecast = madeTool({
  about:
    'Scenarios: the clicks that pages just outside the top ten would have at better positions, if searches stayed as they are.',
  takes: z.strictObject({ siteUid }),
  async answer(input, ask) {
    const { radar, quickWins, startDate, endDate, dataThrough } = await ask('site.opportunities', input);
    const targets = impactTargets(radar);
    // The minimum is scaled from 28 days to the radar's window: 100 impressions over a window of
    // 84 days become 300.
    const leastImpressions = (radar.minImpressions * radar.windowDays) / 28;
    const rows = quickWins.map((win) => ({ ...win, pageUrl: win.page }));
    // The first target alone decides which pages take part, so all scenarios rest on the same
    // cohort. Without targets, both pages and scenarios are empty.
    const pages = targets[0] ? radarPages(rows, targets[0], leastImpressions) : [];
    const cohort = impactCohort(pages, new Set(pages.map(({ url }) => url)));
    return {
      startDate,
      endDate,
      dataThrough,
      stale: radar.stale,
      observed: { clicks: cohort.clicks, impressions: cohort.impressions, queries: cohort.queries },
      scenarios: targets.flatMap((target) => {
        const estimate = impactEstimate(cohort, target);
        // A target that the model can't estimate is dropped, not shown as zero.
        if (!estimate) return [];
        const rate = target.sample === null ? 'assumed' : "the site's own";
        return [{ position: target.position, ctr: target.ctr, rate, sample: target.sample, ...estimate }];
      }),
      pages: cohort.contributions,
      leftOut: { frozenPages: cohort.frozen, sharedQueries: cohort.shared },
      assumptions: [
        'Impressions stay as they are, and one click rate holds for each page.',
        'Whether a page gets to a position is not part of the model.',
        'Brand searches are left out, and pages under a freeze.',
      ],
    };
  },
});
