import { collectedSite } from '#test/judgements/collected-site.ts';
import { weekly } from '#test/judgements/made-up-site.ts';
import { releaseJudge } from '#test/judgements/release-on-day.ts';
import type { Benchmark } from './support/benchmark.ts';
import { ofHundred, openForJudging } from './support/judged-sites.ts';

const CLICKS = [1, 3, 10, 30, 60];
const PART = 0.35;
const CHANGES = [
  { change: 'gains', times: 1.5, expected: 'worked' },
  { change: 'losses', times: 1 / 1.5, expected: 'regressed' },
] as const;

export default {
  name: 'Judge a year of weekly releases that brought half as many clicks again, or took them',
  aim: 'at least 60 of 100 gains are found at 10 clicks a day',
  async measure() {
    using opened = await openForJudging();
    const { stores } = opened;
    const judged = CLICKS.flatMap((clicks) =>
      (['trade', 'office'] as const).flatMap((kind) => {
        const site = {
          slug: `real-${kind}-${clicks}`,
          kind,
          clicks: clicks / PART,
          pages: { '/prices/': PART, '/': 0.45, '/about/': 0.2 },
        };
        const verdictOn = releaseJudge(
          stores,
          collectedSite(stores, site, { first: '2024-10-01', last: '2026-12-31' }),
        );
        return weekly('2025-10-15', 57).flatMap((date) =>
          CHANGES.map(({ change, times, expected }) => ({
            clicks,
            change,
            isFound: verdictOn({ date, pages: ['/prices/'], times }, 28) === expected,
          })),
        );
      }),
    );
    const found = (change: string, clicks: number) => {
      const group = judged.filter((each) => each.change === change && each.clicks === clicks);
      return Math.round(ofHundred(group, ({ isFound }) => isFound));
    };
    const byClicks = (change: string) =>
      `${change} ${CLICKS.map((clicks) => `${found(change, clicks)} at ${clicks}`).join(', ')}`;
    return {
      figure: `${found('gains', 10)} of 100`,
      comparison: CHANGES.map(({ change }) => byClicks(change)).join('; '),
      met: found('gains', 10) >= 60,
    };
  },
} satisfies Benchmark;
