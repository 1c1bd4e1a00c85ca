import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { sum, sumOf } from '#shared/sum.ts';
import { Random } from '../world/seeded/random.ts';
import { type Change, type MadeUpSite, searchesOn } from './made-up-site.ts';
import { AFTER_WORST_FORTNIGHT, HOME, ORDINARY_KINDS, type OrdinaryKind, PAGE } from './ordinary-kinds.ts';

/** A release with the site around it. Together they are those that small agencies and owners have in a year. */
export interface OrdinaryRelease {
  kind: string;
  /** What truly came of it. */
  effect: OrdinaryKind['effect'];
  date: string;
  /** None for one of the whole site. */
  pages: readonly string[];
  site: MadeUpSite;
  /** How many days before the release are known. */
  history: number;
  /** How many days after it are final when it is judged. */
  finalDays: number;
  /** An address that leads to another one since then. */
  moved?: readonly [from: string, to: string];
}

const FIRST_DAY = '2025-10-01';

/** Values, each with how many of 100 sites have it. */
type Shares = readonly (readonly [value: number, sites: number])[];
/** The page's clicks a day. */
const CLICKS: Shares = [
  [0.3, 20],
  [1, 28],
  [2.5, 22],
  [5, 15],
  [10, 10],
  [30, 5],
];
const NAMED: Shares = [
  [0.05, 10],
  [0.25, 20],
  [0.5, 40],
  [0.75, 20],
  [1, 10],
];
const ABROAD: Shares = [
  [0, 45],
  [0.02, 17],
  [0.06, 17],
  [0.1, 16],
  [0.2, 2],
  [0.4, 2],
  [0.6, 1],
];

/** So many releases, of each kind as many as it has of them in a year. */
export function ordinaryYear(seed: string, count: number): OrdinaryRelease[] {
  const all = ORDINARY_KINDS.flatMap((kind) => Array.from({ length: kind.times }, () => kind));
  return Array.from({ length: count }, (_, at) =>
    madeUp(all[Math.floor(((at + 0.5) * all.length) / count)]!, `${seed}ordinary-${at}`, at),
  );
}

function madeUp(
  { name, effect, isOfAnything, happens }: OrdinaryKind,
  slug: string,
  at: number,
): OrdinaryRelease {
  const chance = new Random(slug);
  // Each kind has small and large sites in their proportion, or a few large ones more would hide what a rule does.
  const clicks = oneOf(CLICKS, at * 0.618034);
  const named = oneOf(NAMED, at * 0.754878);
  const home = Math.max(1, clicks * chance.between(1, 4));
  const others = Array.from({ length: chance.whole(5, 8) }, (_, page) => `/page-${page + 1}/`);
  const shared = chance.next() < 0.5 ? chance.between(0.1, 1) * clicks : 0;
  const site: MadeUpSite = {
    slug,
    kind: chance.pick(['trade', 'office']),
    clicks: 1,
    pages: {
      [HOME]: home,
      [PAGE]: clicks,
      ...Object.fromEntries(others.map((path) => [path, clicks * chance.between(0.1, 1)])),
    },
    growth: Math.exp(0.25 * chance.normal()),
    restless: 0.5,
    named,
    borrowed:
      shared === 0
        ? []
        : [
            { path: HOME, from: PAGE, part: shared / home },
            { path: PAGE, from: HOME, part: 0.05 },
          ],
    abroad: oneOf(ABROAD, chance.next()),
  };
  const someDay = addDays(FIRST_DAY, chance.whole(0, 364));
  const date = name === AFTER_WORST_FORTNIGHT ? afterWorstFortnight(site, someDay) : someDay;
  const isOfAll = isOfAnything && chance.next() < 0.12;
  const way = chance.next();
  const isOfRare = way < 0.25;
  const isTakenOver = effect === 'regressed' && !isOfAll && way >= 0.5;
  const making = {
    site,
    chance,
    day: (after: number) => addDays(date, after),
    touched: isOfAll ? {} : { pages: [PAGE] },
    how: {
      ...(isTakenOver && { successor: { path: HOME, part: chance.between(0.1, 0.6) } }),
      ...(isOfRare && { isOfRare }),
    },
  };
  const { page = PAGE, moved, pages, changes = [], ...happened } = happens?.(making) ?? {};
  const besides: Change = {
    from: addDays(date, chance.whole(-14, 14)),
    pages: [chance.pick([HOME, ...others])],
    times: chance.pick([0.5, 1.5]),
  };
  return {
    kind: name,
    effect,
    date,
    pages: isOfAll ? [] : [page],
    history: chance.next() < 0.1 ? chance.whole(40, 300) : 1_000,
    // A new page has so long to be found.
    finalDays: name.startsWith('new page') ? 84 : 28,
    site: {
      ...site,
      ...happened,
      pages: { ...site.pages, ...pages },
      changes: chance.next() < 0.15 ? [...changes, besides] : changes,
    },
    ...(moved && { moved }),
  };
}

/** The same part of 1 always gives the same value. */
function oneOf(shares: Shares, place: number): number {
  const values = shares.flatMap(([value, sites]) => Array.from({ length: sites }, () => value));
  return values[Math.floor((place % 1) * values.length)]!;
}

/** The day after the two weeks that brought the page fewer clicks than any others in three months. */
function afterWorstFortnight(site: MadeUpSite, last: string): string {
  const days = datesBetween(addDays(last, -90), last);
  const clicks = days.map((date) =>
    sumOf(searchesOn(site, date), (row) => (row.path === PAGE ? row.clicks : 0)),
  );
  const fortnights = days.slice(14).map((date, at) => ({ date, clicks: sum(clicks.slice(at, at + 14)) }));
  return fortnights.reduce((worst, each) => (each.clicks < worst.clicks ? each : worst)).date;
}
