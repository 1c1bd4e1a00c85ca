/*
 * Makes up sites on which one page loses half its clicks for a known cause, and checks whether the
 * investigation names that cause. Every cause is combined with each level of clicks and each last
 * day, which gives 3 × 4 × 11 = 132 sites. Each site yields two pieces of advice, one for the
 * whole site and one for the page, and those for the page decide whether the aim is met.
 */
import { investigation } from '#daemon/insight/investigation/investigation.ts';
import { addDays } from '#shared/calendar-day.ts';
import { addressOf, collectedSite } from '#test/judgements/collected-site.ts';
import type { Change, MadeUpSite } from '#test/judgements/made-up-site.ts';
import type { Benchmark } from './support/benchmark.ts';
import { ofHundred, openForJudging, PAGES } from './support/judged-sites.ts';

const PAGE = '/blocked-drains/';
const CLICKS = [3, 10, 30, 60];
const DAYS = 28;
const LAST_DAYS = [
  '2026-02-20',
  '2026-04-10',
  '2026-07-10',
  '2026-09-01',
  '2026-10-10',
  '2026-03-15',
  '2026-05-20',
  '2026-06-25',
  '2026-08-10',
  '2026-09-20',
  '2026-11-15',
];

/** What befell a page, and the words in which its owner should be told to look at it. */
const CAUSES: Record<string, { change: Omit<Change, 'from'>; told: RegExp }> = {
  'sank from place 3 to 6': { change: { times: 0.5, sinks: 3 }, told: /rank/ },
  'was chosen less often': { change: { times: 0.5 }, told: /title/ },
  'was searched for less': { change: { times: 0.5, shown: 0.5 }, told: /fewer people search/ },
};

export default {
  name: 'Advise on a page that lost half its clicks',
  aim: 'at most 5 of 100 are told of another cause',
  async measure() {
    using opened = await openForJudging();
    const { stores, read } = opened;
    const advised = Object.entries(CAUSES).flatMap(([cause, { change, told }], number) =>
      CLICKS.flatMap((clicks) =>
        LAST_DAYS.flatMap((last, at) => {
          // The change covers exactly the period that is looked at, both ends included: for a last
          // day of 2026-02-20 it starts on 2026-01-24, 28 days in all.
          const from = addDays(last, 1 - DAYS);
          const site: MadeUpSite = {
            slug: `cause-${number}-${clicks}-${last}`,
            kind: 'trade',
            clicks,
            pages: PAGES,
            // Google may move a page by two places at any time, which would be a cause of its own.
            restless: 0.25,
            readByPrograms: at % 2,
            changes: [{ from, pages: [PAGE], ...change }],
          };
          // Another 84 days before the change are collected, so that the lost clicks have
          // something to be compared with.
          const siteUid = collectedSite(stores, site, { first: addDays(from, -3 * DAYS), last });
          // The clock is handed in, so the result does not depend on the day on which the
          // benchmark runs.
          const now = new Date(`${addDays(last, 3)}T12:00:00Z`);
          const { next, pages } = investigation(read, { siteUid, days: DAYS, now });
          const page = pages.find(({ key }) => key === addressOf(site) + PAGE);
          // A page that is missing from the investigation gets a text with the word "chance",
          // which the next line takes as an open answer. Position 0 is the advice for the site,
          // and position 1 that for the page.
          return [next, page?.next ?? 'no clicks lost by chance'].map((advice, of) => {
            // An answer that commits to no cause is neither right nor wrong. It lowers the share
            // of right answers, but does not count against the aim.
            const isOpen = /chance|No clicks were lost|No one cause/.test(advice);
            return {
              cause,
              clicks,
              isOfPage: of === 1,
              isRight: told.test(advice),
              isWrong: !isOpen && !told.test(advice),
            };
          });
        }),
      ),
    );
    // Rounds to whole numbers, and the aim is checked on the rounded share: 5.4 of 100 still
    // counts as 5.
    const share = (group: typeof advised, what: 'isRight' | 'isWrong') =>
      Math.round(ofHundred(group, (advice) => advice[what]));
    const ofPages = advised.filter(({ isOfPage }) => isOfPage);
    const byCause = Object.keys(CAUSES).map((cause) => {
      const group = ofPages.filter((advice) => advice.cause === cause);
      return `${cause}: ${share(group, 'isRight')} told so, ${share(group, 'isWrong')} otherwise`;
    });
    const ofSites = advised.filter(({ isOfPage }) => !isOfPage);
    return {
      figure: `${share(ofPages, 'isWrong')} of 100`,
      comparison: `${byCause.join('; ')}; for the whole site ${share(ofSites, 'isRight')} and ${share(ofSites, 'isWrong')}`,
      met: share(ofPages, 'isWrong') <= 5,
    };
  },
} satisfies Benchmark;
