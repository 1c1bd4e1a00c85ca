import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import { comparedPlace, isPlace, SUBURBS } from '#shared/localities/place-names.ts';

/** Suburbs that are also words, plants, people or places elsewhere: their name alone says nothing of where one works. */
const ALSO_OTHER_THINGS = new Set(
  `Abbotsford Acton Ainslie Albion Alexandria Annandale Arboretum Armadale Ascot Ashby Ashfield Ashmore Balmoral Barton
  Bateman Bayview Beaconsfield Beaumont Bedford Belmont Bentley Bertram Beverley Brompton Bronte Brookdale Bruce Burnside
  Butler Calista Camillo Campbell Carina Carlisle Carlton Carrington Casuarina Cheltenham Churchlands Civic Clarkson Coburg
  Como Connolly Cook Craigie Crawley Cremorne Curtin Darch Darlington Deakin Dianella Dickson Docklands Downer Edgewater
  Elwood Embleton Enfield Erskine Fairfield Falcon Ferndale Forrest Fulham Garran Glebe Goodwood Grange Greenfields
  Greenmount Greenwich Greenwood Griffith Guildford Hackett Hamilton Hawthorn Hawthorne Henderson Herdsman Highgate
  Hindmarsh Hocking Hughes Iluka Inglewood Ivanhoe Kenny Kensington Kew Kiara Kingsford Kingsley Kingston Kinross Langford
  Lawson Lewisham Lindisfarne Macquarie Madeley Magill Malvern Manning Marden Martin Mascot Maylands Melville Midland
  Midvale Milton Mitcham Mitchell Montrose Morley Mornington Murdoch Newmarket Newport Newton Noranda Northbridge Northcote
  Northfield Northgate Norwood O'Connor O'Malley Paddington Panorama Paradise Parkes Parkside Parkwood Pearsall Petersham
  Phillip Preston Prospect Redcliffe Redfern Reid Richmond Ridgewood Riverton Riverview Rokeby Rosebery Rosetta Scarborough
  Seaforth Seaton Seddon Shelley Singleton Sorrento Southbank Stafford Stanmore Stirling Stratton Success Sydenham Tapping
  Tempe Tranmere Trigg Turner Waikiki Warwick Waterford Waterloo Watson Wembley Westminster Wickham Willoughby Wilson
  Windsor Winthrop Woodlands Woodvale Woolwich`.split(/\s+/),
);
const ALSO_OTHER_WORDS =
  /^(?:The .*|New (?:Farm|Town)|West End|South Lake|Double Bay|Golden Bay|Safety Bay|Sandy Bay|(?:City|Main|West) Beach|(?:Camp|Red|Spring) Hill)$/;
/** A whole city is no suburb. */
const CITIES = new Set(AU_LOCALITIES.map(({ metro }) => metro));

const NAMES = [...SUBURBS]
  .filter((name) => !CITIES.has(name) && !ALSO_OTHER_THINGS.has(name) && !ALSO_OTHER_WORDS.test(name))
  .flatMap((name) => [name, name.toUpperCase()])
  .sort((a, b) => b.length - a.length)
  .join('|');

/** A suburb in plain sight, as in "Emergency plumber Subiaco", but not the street that is named after it. */
export const KNOWN_SUBURB = new RegExp(
  `(?<![\\w/.-])((?:(?:North|South|East|West) )?(?:${NAMES}))(?![\\w/-]| (?:Ave|Avenue|Cres|Crescent|Dr|Drive|Highway|Hwy|Lane|Parade|Pde|Place|Rd|Road|St|Street|Tce|Terrace|Way)\\b)`,
  'g',
);

const CAPITALS = /^(?:adelaide|brisbane|canberra|darwin|hobart|melbourne|perth|sydney)$/;
/** Even beside a trade these mostly mean the thing. */
const MOSTLY_THINGS =
  /^(?:austral|casino|civic|emerald|falcon|flagstone|gables|grange|officer|orange|panorama|paradise|plenty|prospect|reservoir|sale|success|sunshine|young)$/;

/** Whether some words name a place in any letters, as the key "phone_surry_hills" does. */
export function speaksOfPlace(text: string): boolean {
  const words = text.split(/\s+/);
  return words.some((_, at) => [1, 2, 3].some((count) => isPlace(words.slice(at, at + count).join(' '))));
}

/** Whether a place, as it is compared, is called like nobody and nothing else. */
export function isOnlyPlace(place: string): boolean {
  return !MOSTLY_THINGS.test(place) && !PLACES_LIKE_OTHERS.has(place);
}

/** The place that some words with capital letters begin with, or end with, such as "Penrith Reviews". */
export function placeAmong(words: readonly string[], at: 'start' | 'end'): string | null {
  for (let count = words.length; count > 0; count -= 1) {
    const name = (at === 'start' ? words.slice(0, count) : words.slice(-count)).join(' ');
    const known = comparedPlace(name);
    if (!isPlace(known) || CAPITALS.test(known) || MOSTLY_THINGS.test(known)) continue;
    // "Martin Plumbing" is a business, and "Plumber Martin" hardly anybody.
    return at === 'end' && ALSO_OTHER_THINGS.has(name) ? null : name;
  }
  return null;
}

const PLACES_LIKE_OTHERS = new Set([...ALSO_OTHER_THINGS].map(comparedPlace));

const THINGS =
  /(?:s|\b(?:Detail|Gas|Solar|Water|Person|Electrical|Plumbing|Heating|Cooling|Roofing|Tiling|Painting|Landscaping))$/;
/** How places can end that would otherwise be taken for things. */
const PLACES =
  /^St |\b(?:Cairns|Cross|Downs|Flats|Gardens|Hastings|Heads|Heights|Hills|Innes|Lakes|Meadows|Plains|Ponds|Rocks|Springs|Waters)$/;

/** What else stands behind "in" and "serving" with a capital letter, mostly in headings. */
const ORDINARY = new Set(
  `Action Advance Air Art Asphalt Autumn Beer Better Blinds Brick Brunch Breakfast Building Business Canada Care Carpet Catering
  Childcare Class Coffee Comfort Commerce Commercial Community Compliance Concrete Construction Control Custom Customer Demand Dental
  Design Detail Dinner Disguise Domestic Education Emergency Energy Engineering Excellence Fact Fashion Finance Fine Fire Flooring
  Focus Food Full Furniture General Glass Gold Harmony Health Healthcare High Home Hospitality Hot House Independent Industrial
  Industry Insurance Interior Joinery Kitchen Law Leadership Leak Life Local Love Luxury Lunch Maintenance Marketing Medical
  Medicine Metal Mind Mining Minutes Modern Motion Music Nature Need New Office Operation Order Paint Partnership Peace People
  Person Pest Place Plaster Practice Preventative Pride Print Private Production Progress Property Quality Real Recovery
  Refrigeration Regional Removal Repair Research Residence Residential Retail Roof Rural Safety Sales Season Security Service Small Sight
  Software Solid Space Sport Stainless Steel Stock Stone Storage Store Strata Style Summer Sustainable Tax Tea Technology Timber
  Time Touch Town Trade Training Transport Travel Trouble Uniform Unison Use Winter Wine Wood Work You Zealand`.split(
    /\s+/,
  ),
);

/** Whether what somebody works "in" is a thing, such as kitchens, and no place. */
export function isThing(name: string): boolean {
  if (SUBURBS.has(name) || PLACES.test(name)) return false;
  return (
    THINGS.test(name) ||
    / \w+ing$/.test(name) ||
    name.split(' ').every((word) => ORDINARY.has(word) || /(?<!junc)tion$|[sm]ent$/.test(word))
  );
}
