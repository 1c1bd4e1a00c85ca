/*
 * Lets a year pass week by week on 20 made-up sites where nothing happens, and counts how often
 * the briefing, the review and the investigation report something all the same. The sites start
 * with a year of history, and each round adds seven days to every site before any is judged. The
 * weeks have to run in order, since the stores grow along the way and each judgement should see no
 * later days. Losses and changes are counted by week, and advice about titles by site.
 */
import { weeklyIntelligence } from '#daemon/insight/briefing/weekly-intelligence.ts';
import { investigation } from '#daemon/insight/investigation/investigation.ts';
import { opportunityReview } from '#daemon/insight/review/opportunity-review.ts';
import { addDays } from '#shared/calendar-day.ts';
import { collectDays, collectedSite } from '#test/judgements/collected-site.ts';
import type { MadeUpSite } from '#test/judgements/made-up-site.ts';
import type { Benchmark } from './support/benchmark.ts';
import { ofHundred, openForJudging, PAGES } from './support/judged-sites.ts';

const CLICKS = [1, 3, 10, 30, 60];
const WEEKS = 52;
/** Google finishes a day so much later. */
const DAYS_BEHIND = 3;

export default {
  name: 'Judge the weeks of a year in which nothing happened',
  aim: "at most 10 of 100 are told as a loss or a change, and 5 of 100 sites ever of titles, or 10 of a page's",
  async measure() {
    using opened = await openForJudging();
    const { stores, read } = opened;
    const sites = CLICKS.flatMap((clicks) =>
      (['trade', 'office'] as const).flatMap((kind) =>
        [0, 2].map((readByPrograms) => {
          // The suffix keeps the two variants of a kind and level apart, which would otherwise
          // share a slug.
          const slug = `weeks-${kind}-${clicks}${readByPrograms ? '-read' : ''}`;
          const site: MadeUpSite = { slug, kind, clicks, pages: PAGES, readByPrograms };
          const days = { first: '2024-10-01', last: '2025-10-12', site: { ga4_property_id: '7' } };
          return { site, siteUid: collectedSite(stores, site, days) };
        }),
      ),
    );
    // The last days of the weeks, from 2025-10-19 to 2026-10-11. The first week begins right after
    // the history that was collected above.
    const weeks = Array.from({ length: WEEKS }, (_, week) => addDays('2025-10-12', 7 * (week + 1)));
    const told = weeks.flatMap((last) => {
      // Six days before the last one and the last one itself make seven, so the weeks join without
      // a gap or an overlap.
      for (const { site, siteUid } of sites) {
        collectDays(stores, siteUid, site, { first: addDays(last, -6), last });
      }
      const now = new Date(`${addDays(last, DAYS_BEHIND)}T12:00:00Z`);
      return sites.map(({ site, siteUid }) => {
        // Just one site is asked for, so the first entry is the one that belongs to it.
        const [week] = weeklyIntelligence(read, { siteUids: [siteUid], now }).sites;
        const { state, confidence } = opportunityReview(read, { siteUid, now });
        const { next, pages } = investigation(read, { siteUid, now });
        // Improvement counts as a change just as much as trouble does, for neither took place. A
        // loss of limited confidence is not counted.
        return {
          siteUid,
          isOfTitles: /titles/.test(next),
          isOfPageTitle: /title/.test(pages[0]?.next ?? ''),
          clicks: site.clicks,
          isFestive: last >= '2025-12-20' && last <= '2026-01-24',
          isChange: week!.state === 'improved' || week!.state === 'attention',
          isLoss: state === 'investigate' && confidence !== 'limited',
        };
      });
    });
    // One week out of 52 is enough for a site to count. With 20 sites each one weighs 5 of 100, so
    // the aims allow one site for titles and two for the title of a page.
    const ever = (what: 'isOfTitles' | 'isOfPageTitle') =>
      Math.round(
        ofHundred(sites, ({ siteUid }) => told.some((week) => week.siteUid === siteUid && week[what])),
      );
    // Here every week of every site weighs the same, 1040 in all, or 208 for one level of clicks.
    const share = (group: typeof told, what: 'isChange' | 'isLoss') =>
      Math.round(ofHundred(group, (week) => week[what]));
    const both = (group: typeof told) => `${share(group, 'isLoss')} and ${share(group, 'isChange')}`;
    const byClicks = CLICKS.map(
      (clicks) => `${both(told.filter((week) => week.clicks === clicks))} at ${clicks}`,
    );
    return {
      figure: `a page's loss in ${share(told, 'isLoss')} of 100, a change in ${share(told, 'isChange')}; ${ever('isOfTitles')} of 100 sites ever told of titles, ${ever('isOfPageTitle')} of a page's`,
      comparison: `${both(told.filter(({ isFestive }) => isFestive))} around Christmas; by clicks a day: ${byClicks.join(', ')}`,
      met:
        share(told, 'isLoss') <= 10 &&
        share(told, 'isChange') <= 10 &&
        ever('isOfTitles') <= 5 &&
        ever('isOfPageTitle') <= 10,
    };
  },
} satisfies Benchmark;
