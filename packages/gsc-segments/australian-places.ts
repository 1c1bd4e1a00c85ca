import codes from '#shared/localities/place-codes.json' with { type: 'json' };
import { type PhraseFinder, phraseFinder, wordsOf } from './phrases.ts';

/** Who serves one of these names none of its suburbs. */
const CITIES = [
  ...['Sydney', 'Melbourne', 'Brisbane', 'Perth', 'Adelaide', 'Canberra', 'Hobart', 'Darwin'],
  ...['Gold Coast', 'Sunshine Coast', 'Central Coast', 'Newcastle', 'Wollongong', 'Geelong', 'Townsville'],
];

/** The states and the larger cities. Left out are names that are also everyday words, such as ACT and Orange. */
export const AUSTRALIAN_PLACES: readonly string[] = [
  ...['New South Wales', 'NSW', 'Victoria', 'VIC', 'Queensland', 'QLD', 'South Australia', 'SA'],
  ...['Western Australia', 'WA', 'Tasmania', 'TAS', 'Northern Territory', 'NT'],
  ...CITIES,
  ...['Cairns', 'Toowoomba', 'Ballarat', 'Bendigo', 'Launceston', 'Mackay', 'Rockhampton', 'Bundaberg'],
  ...['Hervey Bay', 'Gladstone', 'Wagga Wagga', 'Albury', 'Wodonga', 'Mildura', 'Shepparton', 'Tamworth'],
  ...['Port Macquarie', 'Coffs Harbour', 'Bunbury', 'Busselton', 'Geraldton', 'Kalgoorlie', 'Albany'],
  ...['Mandurah', 'Alice Springs', 'Mount Gambier'],
];

/** Towns that are called like other words or like people: "tyres sale" is no search in Sale. */
const LIKE_WORDS = new Set(
  `ascot austral beaumont bentley berry botany boulder bowen bright bruce butler cambridge carrara cashmere casino
  cataract central civic clare collingwood concord cook denmark derby douglas downer eaton eden elizabeth emerald
  falcon fletcher foster gables grange greenwood griffin griffith hamilton hampton harvey hawthorn haynes hillside
  keith kelso kingston labrador manly manning martin mascot mitchell murdoch nathan nicholls officer orange panorama
  paradise parkes parkinson penguin phillip plenty portland prospect reservoir richmond robertson rosebud rye sale
  seymour singleton springfield stirling success sunshine tapping turner warner warwick wilson windsor woodlands york
  young`.split(/\s+/),
);

const IN_FULL: Readonly<Record<string, string>> = { mt: 'mount', st: 'saint' };

/** Finds places in both spellings: "Mt Barker" and "Mount Barker". */
export function placeFinder(places: readonly string[]): PhraseFinder {
  const inFull = (words: string[]) => words.map((word) => IN_FULL[word] ?? word);
  const names = phraseFinder(places.map((place) => inFull(wordsOf(place)).join(' ')));
  return (words) => names(inFull(words));
}

/** Places that tell of a search that it isn't meant for a business of these areas. */
export function placesBeside(areas: readonly string[]): string[] {
  const served = areas.map((area) => wordsOf(area).join(' '));
  const cities = CITIES.map((city) => city.toLowerCase()).filter((city) =>
    served.some((area) => area.includes(city)),
  );
  const towns = Object.values(codes.cities)
    .map((its) => Object.keys(its))
    // The table doesn't tell which towns are a city's suburbs, but the state of both.
    .filter((its) => !cities.some((city) => its.includes(city)))
    .flat()
    .flatMap((names) => names.split(' - '))
    .filter((name) => !LIKE_WORDS.has(name));
  return [...AUSTRALIAN_PLACES, ...towns];
}
