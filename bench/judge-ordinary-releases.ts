import { judgedSite } from '#daemon/releases/judged-site.ts';
import { verdictCard } from '#daemon/releases/verdict-card.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { collectedRelease } from '#test/judgements/collected-release.ts';
import { ordinaryYear } from '#test/judgements/ordinary-year.ts';
import type { Benchmark } from './support/benchmark.ts';
import { openForJudging } from './support/judged-sites.ts';

/** Another one makes up other sites: `DRUMEL_BENCH_SEED=autumn npm run bench judge-ordinary-releases`. */
const SEED = process.env.DRUMEL_BENCH_SEED ?? '';
/** Fewer are judged sooner, and tell less: `DRUMEL_BENCH_RELEASES=300 npm run bench judge-ordinary-releases`. */
const RELEASES = Number(process.env.DRUMEL_BENCH_RELEASES ?? 1_000);

export default {
  name: 'Judge the releases of an ordinary year',
  aim: 'of 1,000, at least 113 true verdicts, at most 14 untrue "Worked" and 9 "Went backwards", and 45 true ones more than three times the untrue',
  async measure() {
    using opened = await openForJudging();
    const { stores } = opened;
    const judged = ordinaryYear(SEED, RELEASES).map((made) => {
      const release = collectedRelease(stores, made);
      const site = judgedSite(stores, getSite(stores.workspace, release.site_uid)!);
      const { verdict } = verdictCard(site, release)!;
      const isCall = verdict === 'worked' || verdict === 'regressed';
      return { ...made, verdict, isCall, isTrue: verdict === made.effect };
    });
    const ofThousand = (group: typeof judged) => Math.round((1_000 * group.length) / judged.length);
    const right = ofThousand(judged.filter(({ isTrue }) => isTrue));
    const untrue = (call: string) =>
      ofThousand(judged.filter(({ verdict, isTrue }) => verdict === call && !isTrue));
    const [worked, regressed] = [untrue('worked'), untrue('regressed')];
    const measure = right - 3 * (worked + regressed);
    const kinds = [...Map.groupBy(judged, ({ kind }) => kind)].map(([kind, group]) => {
      const told = group.filter(({ isTrue }) => isTrue).length;
      const wrong = group.filter(({ isCall, isTrue }) => isCall && !isTrue).length;
      const isChange = group[0]!.effect !== 'none';
      const parts = [isChange && `${told} told`, (wrong > 0 || !isChange) && `${wrong} untrue`];
      return `${kind}: ${parts.filter(Boolean).join(', ')} of ${group.length}`;
    });
    return {
      figure: `${right} true, ${worked} untrue "Worked", ${regressed} untrue "Went backwards": ${measure}`,
      comparison: kinds.join('; '),
      met: right >= 113 && worked <= 14 && regressed <= 9 && measure >= 45,
    };
  },
} satisfies Benchmark;
