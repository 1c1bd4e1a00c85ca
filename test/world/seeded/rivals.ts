import type { Random } from './random.ts';

const NAMES = [
  'Barwon Pipe & Gas',
  'Enoggera Creek Physio',
  'Corio Bay Plumbing',
  'Top End Auto',
  'Karrinyup Settlements',
];

/** Where a search leads to another page than the home page. */
const FOUND: Record<string, string> = {
  'barwonpipegas.example': 'emergency-plumber',
  'coriobayplumbing.example': 'blocked-drains',
};

export interface Rival {
  position: number;
  rank_absolute: number;
  title: string;
  domain: string;
  rating: number;
  reviews: number;
}

/** Where everybody stands at a point of the map: the three in front, and the others somewhere behind them. */
export function ranksBehind(leaders: readonly Rival[], chance: Random): Map<string, number> {
  const places = new Map(leaders.map(({ domain, position }) => [domain, position]));
  for (const name of NAMES) places.getOrInsertComputed(domainOf(name), () => chance.whole(5, 19));
  return places;
}

function domainOf(name: string): string {
  return `${name.toLowerCase().replace(/[^a-z]/g, '')}.example`;
}

/** Three businesses that stand before all others, except for the site where its own place is among the first. */
export function rivals(chance: Random, ownPlace: number | null = null): Rival[] {
  const start = chance.whole(0, NAMES.length - 1);
  const places = [1, 2, 3, 4].filter((place) => place !== ownPlace).slice(0, 3);
  return places.map((position) => {
    const title = NAMES[(start + position) % NAMES.length]!;
    const domain = domainOf(title);
    const rating = Math.round(chance.between(3.9, 5) * 10) / 10;
    return { position, rank_absolute: position, title, domain, rating, reviews: chance.whole(8, 240) };
  });
}

/** A search finds pages, where the map knows a business only by its site. */
export function withPage(rival: Rival): Rival & { url: string } {
  return { ...rival, url: `https://${rival.domain}/${FOUND[rival.domain] ?? ''}` };
}
