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

/** What befell a page or all of them, and the words in which their owner should be told to look at it. */
const CAUSES: Record<string, { change: Omit<Change, 'from'>; told: RegExp }> = {
  'sank from place 3 to 6': { change: { times: 0.5, sinks: 3 }, told: /rank/ },
  'was chosen less often': { change: { times: 0.5 }, told: /title/ },
  'was searched for less': { change: { times: 0.5, shown: 0.5 }, told: /fewer people search/ },
  'was chosen less often with its whole site': {
    change: { times: 0.5, pages: Object.keys(PAGES) },
    told: /title/,
  },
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
          const siteUid = collectedSite(stores, site, { first: addDays(from, -3 * DAYS), last });
          const now = new Date(`${addDays(last, 3)}T12:00:00Z`);
          const { next, pages } = investigation(read, { siteUid, days: DAYS, now });
          const page = pages.find(({ key }) => key === addressOf(site) + PAGE);
          return [next, page?.next ?? 'no clicks lost by chance'].map((advice, of) => {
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
    const share = (group: typeof advised, what: 'isRight' | 'isWrong') =>
      Math.round(ofHundred(group, (advice) => advice[what]));
    const ofPages = advised.filter(({ isOfPage }) => isOfPage);
    const ofSites = advised.filter(({ isOfPage }) => !isOfPage);
    const byCause = Object.keys(CAUSES).map((cause) => {
      const [page, site] = [ofPages, ofSites].map((group) => {
        const ofCause = group.filter((advice) => advice.cause === cause);
        return `${share(ofCause, 'isRight')} told so, ${share(ofCause, 'isWrong')} otherwise`;
      });
      return `${cause}: ${page}; its site: ${site}`;
    });
    return {
      figure: `${share(ofPages, 'isWrong')} of 100`,
      comparison: byCause.join('. '),
      met: share(ofPages, 'isWrong') <= 5,
    };
  },
} satisfies Benchmark;
