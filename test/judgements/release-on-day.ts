import { type JudgedSite, judgedSite } from '#daemon/releases/judged-site.ts';
import { verdictCard } from '#daemon/releases/verdict-card.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { Random } from '../world/seeded/random.ts';

export interface MadeUpRelease {
  date: string;
  /** None for one of the whole site. */
  pages: readonly string[];
  /** The days before it that are known. All when absent */
  history?: number;
  /** For how many of the last days Google has yet to list the pages. */
  unlisted?: number;
  /** How many times as many clicks its pages get from then on. 1 when absent */
  times?: number;
  /** Some days around it on which many more people searched. */
  rush?: Rush;
}

export interface Rush {
  /** So many days after the release, or before it. */
  from: number;
  days: number;
  times: number;
  /** For all that the site offers, not only for what the release's pages do. */
  isEverywhere?: boolean;
}

type Stores = Pick<WorkspaceManager, 'gsc' | 'workspace'>;

/** Judges releases of a collected site as they would have been judged so many final days after them. */
export function releaseJudge(stores: Stores, siteUid: string) {
  const judged = judgedSite(stores, getSite(stores.workspace, siteUid)!);
  return (made: MadeUpRelease, finalDays: number) => {
    const release = createRelease(stores.workspace, {
      siteUid,
      releaseDate: made.date,
      label: `After ${finalDays} days`,
      affectedPrefixes: [...made.pages],
    });
    return verdictCard(knownThen(judged, made, addDays(made.date, finalDays)), release)!.verdict;
  };
}

function knownThen(judged: JudgedSite, made: MadeUpRelease, dataThrough: string): JudgedSite {
  const { date: releaseDate, history = 1_000, unlisted = 0, times = 1, rush } = made;
  const [first, last] = [addDays(releaseDate, -history), addDays(dataThrough, -unlisted)];
  const isKnown = ({ date }: { date: string }) => date >= first && date <= last;
  const rushOn = (date: string) => {
    if (!rush) return 1;
    const start = addDays(releaseDate, rush.from);
    return date >= start && date < addDays(start, rush.days) ? rush.times : 1;
  };
  const changed = (name: string, date: string, clicks: number, factor: number) => {
    if (factor === 1) return clicks;
    const chance = new Random(`${judged.site.slug}${name} ${releaseDate} ${date}`);
    return factor > 1 ? clicks + chance.count((factor - 1) * clicks) : chance.share(clicks, factor);
  };
  const { property, days } = judged;
  return {
    ...judged,
    property: { ...property!, dataThrough },
    days: {
      ...days!,
      touchedBy: (...asked) =>
        days!
          .touchedBy(...asked)
          .filter(isKnown)
          .map(({ date, clicks, ...day }) => {
            const factor = (date > releaseDate ? times : 1) * rushOn(date);
            return { ...day, date, clicks: changed('', date, clicks, factor) };
          }),
      besides: (...asked) =>
        days!
          .besides(...asked)
          .filter(isKnown)
          .map(({ date, clicks }) => ({
            date,
            clicks: changed(' besides', date, clicks, rush?.isEverywhere ? rushOn(date) : 1),
          })),
    },
  };
}
