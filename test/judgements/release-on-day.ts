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
  const { date: releaseDate, history = 1_000, unlisted = 0, times = 1 } = made;
  const [first, last] = [addDays(releaseDate, -history), addDays(dataThrough, -unlisted)];
  const isKnown = ({ date }: { date: string }) => date >= first && date <= last;
  const changed = (date: string, clicks: number) => {
    if (date <= releaseDate || times === 1) return clicks;
    const chance = new Random(`${judged.site.slug} ${releaseDate} ${date}`);
    return times > 1 ? clicks + chance.count((times - 1) * clicks) : chance.share(clicks, times);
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
          .map((day) => ({ ...day, clicks: changed(day.date, day.clicks) })),
      besides: (...asked) => days!.besides(...asked).filter(isKnown),
    },
  };
}
