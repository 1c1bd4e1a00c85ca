import codes from '#shared/localities/place-codes.json' with { type: 'json' };
import { inFull, isPlace } from '#shared/localities/place-names.ts';
import { type PhraseFinder, phraseFinder, wordsOf } from './phrases.ts';

const STATES = [
  ...['New South Wales', 'NSW', 'Victoria', 'VIC', 'Queensland', 'QLD', 'South Australia', 'SA'],
  ...['Western Australia', 'WA', 'Tasmania', 'TAS', 'Northern Territory', 'NT'],
];

const CITIES = [
  ...['Sydney', 'Melbourne', 'Brisbane', 'Perth', 'Adelaide', 'Canberra', 'Hobart', 'Darwin'],
  ...['Gold Coast', 'Sunshine Coast', 'Central Coast', 'Newcastle', 'Wollongong', 'Geelong', 'Townsville'],
];

/** What regions are called, as in "Northern Beaches" and "Lismore and surrounds". */
const REGION_WORDS = [
  ...['Northern', 'Southern', 'Eastern', 'Western', 'Inner', 'Outer', 'Greater', 'Coast', 'Peninsula'],
  ...['Beaches', 'Mountains', 'Ranges', 'Highlands', 'Suburbs', 'District', 'Region', 'Shire'],
  ...['Hunter', 'Illawarra', 'Gippsland', 'Riverina', 'Riverland', 'Barossa', 'Yarra Valley'],
  ...['Surrounds', 'Surrounding'],
];

/** The states and the larger cities. Left out are names that are also everyday words, such as ACT and Orange. */
export const AUSTRALIAN_PLACES: readonly string[] = [
  ...STATES,
  ...CITIES,
  ...['Cairns', 'Toowoomba', 'Ballarat', 'Bendigo', 'Launceston', 'Mackay', 'Rockhampton', 'Bundaberg'],
  ...['Hervey Bay', 'Gladstone', 'Wagga Wagga', 'Albury', 'Wodonga', 'Mildura', 'Shepparton', 'Tamworth'],
  ...['Port Macquarie', 'Coffs Harbour', 'Bunbury', 'Busselton', 'Geraldton', 'Kalgoorlie', 'Albany'],
  ...['Mandurah', 'Alice Springs', 'Mount Gambier'],
];

/** Towns that are called like other words or like people: "tyres sale" is no search in Sale. */
const LIKE_WORDS = new Set(
  `ascot austral baxter beaumont bentley berry bertram botany boulder bowen brabham bright bruce burbank
  butler cambridge campbell carnegie carrara cashmere casino cataract central chandler civic clare clarkson
  clyde collingwood concord cook craigie deakin denmark derby douglas downer eaton eden elizabeth emerald
  falcon flagstone fletcher forbes foster gables gordon grange greenwood griffin griffith hallam hamilton
  hampton harvey hastings hawthorn haynes hillside keith kelso kingston labrador macgregor manly manning
  mansfield marsden martin mascot mitchell murdoch nathan newman newport nicholls officer orange oxley
  panorama paradise parkes parkinson penguin petrie phillip plenty portland prospect reservoir richmond
  robertson rosebud rutherford rye sale salisbury seymour singleton somerville springfield stafford stirling
  success sunshine sutherland sutton tapping thornton turner warner warwick wilson windsor woodlands york
  young`.split(/\s+/),
);

const TOWNS = Object.values(codes.cities)
  .flatMap(Object.keys)
  .flatMap((names) => names.split(' - '))
  .filter((name) => !LIKE_WORDS.has(name));

const namesWideArea = phraseFinder([...STATES, ...CITIES, ...REGION_WORDS]);

/** Finds places in both spellings: "Mt Barker" and "Mount Barker". */
export function placeFinder(places: readonly string[]): PhraseFinder {
  const names = phraseFinder(places.map((place) => wordsOf(place).map(inFull).join(' ')));
  return (words) => names(words.map(inFull));
}

/** Places that tell of a search that it isn't meant for a business of these areas. */
export function placesBeside(areas: readonly string[]): readonly string[] {
  // Who serves a city or a region doesn't name its towns. Only who lists towns leaves the others out.
  const listsTowns = areas.some(isPlace) && !areas.some((area) => namesWideArea(wordsOf(area)));
  return listsTowns ? [...AUSTRALIAN_PLACES, ...TOWNS] : AUSTRALIAN_PLACES;
}
