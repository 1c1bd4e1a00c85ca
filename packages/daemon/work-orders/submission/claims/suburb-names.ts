import { wordsInFull } from '#gsc-segments/phrases.ts';
import { EVERYDAY_WORDS, isPlace, SUBURBS } from '#gsc-segments/place-names.ts';

/** Those of two words are written with a hyphen. */
function placeSet(names: string): ReadonlySet<string> {
  return new Set(names.split(/\s+/).map(wordsInFull));
}

/** Also people, plants, makes or words: the name alone says nothing of where one works. */
export const ALSO_OTHER_THINGS = EVERYDAY_WORDS.union(
  placeSet(`Acton Ainslie Albany Albion Annandale Ashby Balmoral Bateman Bedford Belmont Beverley Brompton Bronte
  Carina Carlisle Carrington Casuarina City-Beach Coburg Como Connolly Crawley Curtin Darlington Dianella
  Dickson Fairfield Ferndale Goodwood Guildford Hawthorne Henderson Highgate Iluka Ivanhoe Kenny Kensington
  Kingsley Kinross Macquarie Main-Beach Melville Mitcham Morley Mornington New-Farm Newcastle O’Connor O’Malley
  Paddington Preston Red-Hill Redfern Rosebery Scarborough Seaton Seddon Spring-Hill St-Lucia Stratton Sydenham
  Waikiki Waterford Waterloo Wembley West-End Westminster`),
);
/** Even behind "in" these mean the thing, or a whole city, which says little. */
export const MOSTLY_THINGS =
  placeSet(`Adelaide Brisbane Canberra Darwin Hobart Melbourne Perth Sydney Austral Casino Civic Emerald
  Falcon Flagstone Gables Grange Officer Orange Panorama Paradise Plenty Prospect Reservoir Sale Success Sunshine Young`);
/** Suburbs that are called like nobody and nothing else. */
export const ONLY_PLACES = SUBURBS.difference(ALSO_OTHER_THINGS).difference(MOSTLY_THINGS);

/** These make another place of one: Adelaide Hills isn't Adelaide, nor Upper Penrith Penrith. */
const BEFORE = /^(?:(?:north|south|east|west)(?:ern)?|upper|lower|mount|port|point|lake)$/i;
const BEHIND =
  /^(?:north|south|east|west|beach|creek|downs|gardens|grove|heights|hills?|lakes|park|point|springs|vale|valley)$/i;

/** What the names of streets end with. */
export const STREET =
  'Ave(?:nue)?|Dr(?:ive)?|Highway|Lane|Parade|Place|Rd|Road|St(?! [A-Z])|Street|Terrace|Way';

export const STATE = 'NSW|VIC|QLD|SA|WA|TAS|ACT|NT';

/** The places that some words name, in any letters. */
export function placesAmong(text: string): string[] {
  const words = text.match(/[\p{L}\w'’-]+/gu) ?? [];
  const places: string[] = [];
  let read = 0;
  for (let at = 0; at < words.length; at += 1) {
    const end = [3, 2, 1].map((count) => at + count).find((to) => isPlace(words.slice(at, to).join(' ')));
    if (!end) continue;
    const first = at > read && BEFORE.test(words[at - 1]!) ? at - 1 : at;
    read = BEHIND.test(words[end] ?? '') ? end + 1 : end;
    places.push(words.slice(first, read).join(' '));
    at = read - 1;
  }
  return places;
}

/** Whether some words name a place, as the key "phone_surry_hills" does. */
export function speaksOfPlace(text: string): boolean {
  return placesAmong(text).length > 0;
}

/** What else stands behind "in" and "serving" with a capital letter, mostly in headings. */
const ORDINARY = new Set(
  `Action Air April Art August Australia Autumn Beer Breakfast Brick Brunch Business Carpet Childcare Class Coffee
  Commercial Community Concrete Contact Control Cover December Demand Dental Dinner Domestic Emergency English Every
  February Fire Food Full Gas Google Health Healthcare Home House Industrial Industry January July June Law Level
  Licence Licensed Life Local Lunch March May Me Medical Mind Music Need November October Office Our Person Pest Practice
  Private Progress Property Quality Queensland Residential Retail Roof Rural Safety Season September Service Small
  Solar Steel Stock Stone Strata Style Summer Tasmania Tea Territory Timber Time Touch Trade Trouble Uniform Us Use
  Victoria Water Wine Winter Wood Work You Your Zealand`.split(/\s+/),
);
/** Most names in the plural are of things: "Serving Families", but "Serving Baulkham Hills". */
const PLURAL_PLACES =
  /\b(?:Downs|Gardens|Heads|Heights|Hills|Lakes|Meadows|Plains|Ponds|Rocks|Springs|Waters)$/;

/** Whether a name that no place is known by is one of things, such as kitchens. */
export function isThing(name: string): boolean {
  const isPlural = name.endsWith('s') && !PLURAL_PLACES.test(name);
  return (
    isPlural ||
    /(?:[A-Z]|ing|ion|ment|day|nce|ship|ture)$/.test(name) ||
    name.split(' ').some((word) => ORDINARY.has(word))
  );
}
