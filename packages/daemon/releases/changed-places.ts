import { averageOf, type ClicksOnDay, type Matched } from './change-of-clicks.ts';

/** The clicks that the same searches brought on a day. */
export interface SearchesOnDay {
  date: string;
  /** To the release's pages, worldwide. */
  own: number;
  /** To the whole site, from where its totals are counted. */
  site: number;
}

/** Of what the pages won, so much has to be lost elsewhere before it counts as moved, and of what they lost, so much won. */
const MOVED = { won: 0.3, lost: 0.5 };

/**
 * Where people found other pages of the site in place of a release's by the same searches, or these in place of others: the
 * clicks that the whole site has by them. Null where each page kept its place. People from abroad count as lost elsewhere,
 * since the site's totals leave them out.
 */
export function changedPlaces(
  all: Matched,
  searchesIn: (startDate: string, endDate: string) => readonly SearchesOnDay[],
): Matched | null {
  // Those of later days would change what a final verdict is held against.
  const dates = [...all.weeksBefore, ...all.before, ...all.after].map(({ date }) => date).sort();
  const searches = new Map(searchesIn(dates[0]!, dates.at(-1)!).map((day) => [day.date, day]));
  const pages = counted(all, ({ date }) => searches.get(date)?.own ?? 0);
  const site = counted(all, ({ date }) => searches.get(date)?.site ?? 0);
  // Chance decides how much of a change comes by searches that Google names: all of it is reckoned, times their usual share.
  const named = averageOf([...pages.before, ...pages.after]) / averageOf([...all.before, ...all.after]);
  if (named === 0) return null;
  const won = named * gainOf(all);
  const lostElsewhere = gainOf(pages) - gainOf(site);
  return lostElsewhere / won >= (won > 0 ? MOVED.won : MOVED.lost) ? site : null;
}

/** The same days with other clicks. */
export function counted(
  { before, after, weeksBefore }: Matched,
  clicksOn: (day: ClicksOnDay) => number,
): Matched {
  const count = (days: readonly ClicksOnDay[]) =>
    days.map((day) => ({ date: day.date, clicks: clicksOn(day) }));
  return { before: count(before), after: count(after), weeksBefore: count(weeksBefore) };
}

/** In clicks a day. */
function gainOf({ before, after }: Matched): number {
  return averageOf(after) - averageOf(before);
}
