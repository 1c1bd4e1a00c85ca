import { expect, test } from 'vitest';
import { areaFinder } from './area-finder.ts';
import { wordsOf } from './phrases.ts';

/** What owners typed, and searches that name a place where they work, one elsewhere, and neither. */
test.for<[areas: string, served: string, elsewhere?: string, neither?: string]>([
  // In or beside a place that was typed, in either spelling.
  ['Mt Druitt, St. Marys', 'mount druitt|saint marys|rooty hill', 'campbelltown nsw', 'liverpool'],
  ['Melbourne', 'box hill|melbourne cbd', 'ballarat', 'geelong'],
  ['Kew/ Hawthorn/ Balwyn', 'kew', 'geelong', 'dandenong'],
  // Who speaks of more than towns comes further, or as far as was said.
  ['Lismore', 'goonellabah', 'grafton', 'alstonville'],
  ['Lismore and surrounds', 'alstonville|goonellabah', 'grafton', 'casino'],
  ['within 40 km of Lismore', 'alstonville|casino|ballina', 'grafton', 'tweed heads'],
  ['All of Canberra. Sorry, no Queanbeyan', 'belconnen', 'queanbeyan|yass', 'murrumbateman'],
  // Of places called alike, those near the others are meant, unless a search says which.
  ['Wynnum, Redlands, Springwood', 'springwood|springwood qld', 'springwood nsw|ipswich', 'chermside'],
  ['Penrith, Springwood', 'springwood|springwood nsw', 'springwood qld', 'sutherland'],
  ['Melbourne eastern suburbs', 'box hill', 'bondi', 'eastern suburbs of something'],
  ['Richmond, NSW', 'richmond', 'richmond vic|dubbo'],
  ['Griffith, ACT', 'griffith|canberra', 'griffith nsw|sydney'],
  ['Richmond, Windsor, NSW', 'windsor|bligh park', 'windsor vic|melbourne'],
  ['Coolangatta, Palm Beach, Tweed Heads, NSW', 'palm beach|currumbin', 'manly nsw'],
  // Short names, and what no table has.
  ['Alice', 'alice springs|alice', 'darwin'],
  ['Cairns & Tablelands', 'atherton', 'townsville'],
  ['The Outer Hebrides', 'hebrides', '', 'perth'],
  ['London', 'london', '', 'greenwich'],
  ['South Coast', 'south coast', '', 'gold coast'],
  ['The South Coast of NSW, Nowra', 'nowra|south coast', 'gosford|central coast'],
  ['Fraser Coast', 'fraser coast', '', 'sunshine coast|canberra'],
  ['Central Coast', 'woy woy|budgewoi', 'wollongong', 'sydney'],
  ['South West Rocks', 'south west rocks', 'newcastle', 'garden rocks'],
  // A state holds its towns. Beside one of them, it only says which is meant.
  ['Queensland', 'gympie|qld', 'sydney|nsw'],
  ['Fremantle, WA', 'fremantle wa', 'mandurah|nsw', 'wa|midland'],
  ['Dubbo NSW region', 'dubbo', 'sydney|albury nsw'],
  ['Burnie, North West Tassie', 'burnie', 'hobart'],
  ['Online and Australia-wide', 'perth|hobart'],
  ['Australia', 'perth|gympie'],
  ['Sydney, Australia', 'sydney', 'canberra|perth'],
  // As people write: in short, in sentences, and in the outback far from the next town.
  ['Pt Augusta', 'port augusta|pt augusta', 'adelaide'],
  ["We don't go past Gosford. Sydney only", 'sydney', 'gosford'],
  ["Perth's northern suburbs", 'joondalup', 'albany wa'],
  ['Broome, Derby', 'derby wa', 'karratha'],
  // An everyday word is a place beside its state only.
  ['Perth', 'perth', 'sale vic|orange nsw', 'tyres sale|orange juice|labrador puppy|close the gap'],
  // But who types no other place means the town.
  ['within 20 km of Labrador', 'labrador|southport', 'cairns'],
  ['Greater Orange', 'orange|orange nsw', 'dubbo'],
  ['The Gap area', 'the gap|ashgrove', 'cairns'],
  ['All eastern suburbs', '', '', 'adelaide|sydney'],
])('who works in “%s”', ([areas, served, elsewhere = '', neither = '']) => {
  const areaOf = areaFinder(areas.split(','));
  const notToldFor = (area: string | null, searches: string) =>
    searches.split('|').filter((search) => search && areaOf(wordsOf(`plumber ${search}`)) !== area);
  expect(notToldFor('served', served)).toEqual([]);
  expect(notToldFor('elsewhere', elsewhere)).toEqual([]);
  expect(notToldFor(null, neither)).toEqual([]);
});
