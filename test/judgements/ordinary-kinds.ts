import { addDays } from '#shared/calendar-day.ts';
import type { Random } from '../world/seeded/random.ts';
import type { Change, MadeUpSite, SharedSearch } from './made-up-site.ts';

/** What can come of a release, or happen beside it, and how often that is so. */
export interface OrdinaryKind {
  name: string;
  /** How many of 1,000 releases are so. */
  times: number;
  /** What truly came of it. */
  effect: 'worked' | 'regressed' | 'none';
  /** Whether some of them are about the whole site. */
  isOfAnything?: boolean;
  happens?: Happens;
}

type Happens = (made: Making) => Happened;

interface Making {
  site: MadeUpSite;
  chance: Random;
  /** So many days after the release, or before it. */
  day: (after: number) => string;
  /** What the release concerned: the whole site where no pages stand here. */
  touched: Pick<Change, 'pages'>;
  /** Whether a true change comes by rare searches alone, or partly goes to the home page. */
  how: Pick<Change, 'isOfRare' | 'successor'>;
}

type Happened = Partial<Pick<MadeUpSite, 'changes' | 'seasons' | 'pages' | 'shared' | 'borrowed'>> & {
  /** What the release names, if not the usual page. */
  page?: string;
  /** An address that leads to another one from then on. */
  moved?: readonly [from: string, to: string];
};

export const [HOME, PAGE, NEW] = ['/', '/services/', '/newtown/'];

/** Its day is one of those on which somebody would touch the page. */
export const AFTER_WORST_FORTNIGHT = 'after its worst fortnight';

export const ORDINARY_KINDS: readonly OrdinaryKind[] = [
  { name: 'nothing', times: 370, effect: 'none', isOfAnything: true },
  {
    name: 'another page changes',
    times: 50,
    effect: 'none',
    happens: ({ chance, day }) => ({
      changes: [{ from: day(chance.whole(-7, 7)), pages: ['/page-1/'], times: chance.pick([0.5, 2]) }],
    }),
  },
  { name: 'a season that begins', times: 15, effect: 'none', happens: season(60, 110) },
  { name: 'a season', times: 30, effect: 'none', happens: season(0, 364) },
  { name: 'a storm after it', times: 10, effect: 'none', happens: rush(1, 3, 5) },
  { name: 'a storm before it', times: 10, effect: 'none', happens: rush(-14, 3, 5) },
  { name: 'a newspaper', times: 5, effect: 'none', happens: rush(1, 2, 8) },
  {
    name: 'people abroad',
    times: 3,
    effect: 'none',
    happens: ({ chance, day }) => ({
      changes: [{ from: day(1), pages: [PAGE], times: 1, abroad: chance.between(0.5, 1.5) }],
    }),
  },
  {
    name: 'had gone before',
    times: 15,
    effect: 'none',
    happens: changedBefore(4, 26, { times: 0, shown: 0 }),
  },
  { name: 'had lost half before', times: 30, effect: 'none', happens: changedBefore(5, 40, { times: 0.5 }) },
  {
    name: 'was rising',
    times: 25,
    effect: 'none',
    happens: changedBefore(60, 60, { times: 1, eachWeek: 1.08 }),
  },
  { name: AFTER_WORST_FORTNIGHT, times: 25, effect: 'none' },
  { name: 'gains 1.3', times: 60, effect: 'worked', isOfAnything: true, happens: changes(1.3) },
  { name: 'gains 1.5', times: 60, effect: 'worked', isOfAnything: true, happens: changes(1.5) },
  { name: 'gains 2', times: 50, effect: 'worked', isOfAnything: true, happens: changes(2) },
  { name: 'gains 3', times: 25, effect: 'worked', isOfAnything: true, happens: changes(3) },
  { name: 'gains 5', times: 10, effect: 'worked', happens: changes(5) },
  {
    name: 'brings back a lost half',
    times: 17,
    effect: 'worked',
    happens: ({ chance, day, how }) => ({
      changes: [
        { from: day(-chance.whole(10, 40)), to: day(chance.whole(0, 9)), pages: [PAGE], times: 0.5, ...how },
      ],
    }),
  },
  { name: 'falls to 0.7', times: 20, effect: 'regressed', isOfAnything: true, happens: changes(0.7) },
  { name: 'falls to 0.5', times: 25, effect: 'regressed', isOfAnything: true, happens: changes(0.5) },
  { name: 'falls to 0.3', times: 10, effect: 'regressed', isOfAnything: true, happens: changes(0.3) },
  { name: 'breaks', times: 15, effect: 'regressed', happens: changes(0) },
  {
    name: 'new address without a redirect',
    times: 5,
    effect: 'regressed',
    happens: ({ day }) => movedTo(NEW, { from: day(1), pages: [PAGE], times: 0, part: 0.5 }),
  },
  {
    name: 'new page that is found',
    times: 45,
    effect: 'worked',
    happens: ({ chance, day, how }) => {
      const clicks = 0.5 * 10 ** chance.next();
      const found = day(chance.whole(5, 40));
      return {
        page: NEW,
        // What is left to searches with a name is then next to nothing.
        pages: { [NEW]: how.isOfRare ? clicks / 1_000 : clicks },
        changes: [
          notBefore(found),
          ...(how.isOfRare ? [{ from: found, pages: [NEW], times: 1_000, ...how }] : []),
        ],
      };
    },
  },
  {
    name: 'new page that nobody finds',
    times: 25,
    effect: 'none',
    happens: ({ day }) => ({
      page: NEW,
      pages: { [NEW]: 0.5 },
      changes: [notBefore(day(6)), { from: day(6), pages: [NEW], times: 0, shown: 0.2 }],
    }),
  },
  {
    name: 'new page by searches of the home page',
    times: 20,
    effect: 'none',
    happens: ({ site, chance, day }) => {
      const clicks = Math.min(5, chance.between(0.2, 0.8) * site.pages[HOME]!);
      return { page: NEW, ...searchesMoved(site, HOME, clicks, day(chance.whole(5, 40))) };
    },
  },
  {
    name: 'split in two',
    times: 5,
    effect: 'none',
    happens: ({ site, day }) => searchesMoved(site, PAGE, 0.5 * site.pages[PAGE]!, day(1)),
  },
  {
    name: 'new address with a redirect',
    times: 20,
    effect: 'none',
    happens: ({ chance, day }) => ({
      page: chance.pick([PAGE, NEW]),
      moved: [PAGE, NEW],
      ...movedTo(NEW, { from: day(chance.whole(1, 5)), pages: [PAGE], times: 0, part: 1 }),
    }),
  },
];

function changes(times: number): Happens {
  return ({ chance, day, touched, how }) => ({
    changes: [{ from: day(chance.whole(1, 10)), ...touched, times, ...how }],
  });
}

function changedBefore(least: number, most: number, change: Omit<Change, 'from'>): Happens {
  return ({ chance, day }) => ({
    changes: [{ from: day(-chance.whole(least, most)), pages: [PAGE], ...change }],
  });
}

/** Its peak lies so many days after the release. */
function season(least: number, most: number): Happens {
  return ({ chance, day }) => ({
    seasons: {
      [PAGE]: { peak: day(chance.whole(least, most)).slice(5), times: chance.between(1.5, 4) },
    },
  });
}

/** Some days within the two weeks from a day on. */
function rush(from: number, days: number, times: number): Happens {
  return ({ chance, day }) => {
    const first = from + chance.whole(0, 14 - days);
    return { changes: [{ from: day(first), to: day(first + days - 1), pages: [PAGE], times }] };
  };
}

/** People find another page by the same searches, and it gets a part of the clicks that others lose. */
function movedTo(path: string, { part, ...change }: Change & { part: number }): Happened {
  return { pages: { [path]: 0 }, changes: [{ ...change, successor: { path, part } }] };
}

function notBefore(found: string): Change {
  return { from: '2000-01-01', to: addDays(found, -1), pages: [NEW], times: 0, shown: 0 };
}

/** Some of the searches that lead to a page are led to the new one, and so are a few for the business's own name. */
function searchesMoved(
  { pages, named = 1, borrowed = [] }: MadeUpSite,
  from: string,
  clicks: number,
  movedOn: string,
): Happened {
  const searches = [
    { query: 'newtown', part: 0.7 * named },
    { query: 'newtown services', part: 0.3 * named },
    { query: null, part: 1 - named },
  ];
  const rate = 0.1;
  return {
    pages: { [from]: pages[from]! - clicks, [NEW]: borrowed.length > 0 ? 0.05 * pages[HOME]! : 0 },
    borrowed: [...borrowed, { path: NEW, from: HOME, part: 1 }],
    changes: [notBefore(movedOn)],
    shared: searches.map(
      ({ query, part }): SharedSearch => ({
        query,
        paths: [from, NEW],
        shown: { movedOn },
        times: (part * clicks) / rate,
        position: 4,
        rate,
      }),
    ),
  };
}
