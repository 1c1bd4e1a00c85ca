import { namedIn, nameFinder } from '#gsc-segments/business-names.ts';
import { readContent } from '../sources/web/read-content.ts';
import type { Business } from './business.ts';
import { hasPhoneNumber, phoneNumbersIn } from './phone-numbers.ts';
import { readListingData } from './read-listing-data.ts';
import { hasAddress, hasAnyAddress } from './street-addresses.ts';

export interface Comparison {
  /** Null when the page doesn't show enough to tell. */
  matches: boolean | null;
  notes: string | null;
}

/** A directory's page names other businesses too. What stands this near to the name belongs to it. */
const NEAR = 500;
/** The line below its name, where its address mostly stands. */
const NEXT_LINE = 50;
const LONGEST_HEADING = 300;
/** How the headings above other businesses read. "Find us near you" and "More about us in Geelong" stand above its own. */
const OTHERS =
  /\b(?:(?<!\bus )near(?:by| (?:you|by|here))|similar|sponsored|also (?:viewed|searched|like)|(?:other|more) (?!about|contact|details|info|ways).*\b(?:in|near|businesses))\b/i;

/** Whether a directory's page says of a business what is known of it: its name, and its phone number or address. */
export function compareListing(html: string, address: string, business: Business): Comparison {
  const { phones, addresses } = business;
  if (phones.length === 0 && addresses.length === 0) {
    return unknown(
      'No phone number or street address of the business is verified, so there is nothing to compare.',
    );
  }
  const { title, h1, text } = readContent(html, address);
  const { data, numbers } = readListingData(html);
  const page = [title ?? '', text, ...numbers, ...data.flatMap(Object.values)].join('\n');
  const isOwn = nameFinder(business.names);
  const told = data.filter(({ name }) => isOwn(name));
  const headings = [title, h1].flatMap((heading) => (heading && isOwn(heading) ? heading : []));
  const isNamed = told.length > 0 || headings.length > 0 || nearNames(text, business) !== '';
  const hasPhone = phones.some((phone) => hasPhoneNumber(page, phone));
  const hasStreet = addresses.some((street) => hasAddress(page, street));
  if (!isNamed) {
    return hasPhone || hasStreet
      ? { matches: false, notes: 'It has another name.' }
      : unknown('The page does not show the business.');
  }
  // The text near the name can be a review or a neighbour's listing, so it counts only for what the data leaves open.
  const own = readContent(withoutOthers(html), address).text;
  const near = nearNames(own, business);
  const toldIn = (field: 'telephone' | 'address') =>
    told.flatMap((each) => each[field].trim() || []).join('\n');
  const otherPhone =
    !hasPhone && phones.length > 0 ? phoneNumbersIn(toldIn('telephone') || near)[0] : undefined;
  // Some data has the suburb alone, though the street stands below the name.
  const below = headings
    .flatMap((heading) => own.split(heading).slice(1))
    .map((rest) => rest.slice(0, NEXT_LINE));
  const otherStreet =
    !hasStreet &&
    addresses.length > 0 &&
    // What stands under "address" is one without capitals too.
    [toldIn('address').toUpperCase() || near, ...below].some(hasAnyAddress);
  if (otherPhone || otherStreet) {
    const notes = [
      otherPhone && `It has another phone number: ${otherPhone}.`,
      otherStreet && 'It has another street address.',
    ];
    return { matches: false, notes: notes.filter(Boolean).join(' ') };
  }
  return hasPhone || hasStreet
    ? { matches: true, notes: null }
    : unknown('The page shows neither a phone number nor a street address.');
}

function unknown(notes: string): Comparison {
  return { matches: null, notes };
}

/** The text around each place where the business is named. */
function nearNames(text: string, business: Business): string {
  const pieces: string[] = [];
  for (let at = 0; at < text.length; at += NEAR) {
    if (business.names.some(namedIn(text.slice(at, at + NEAR + 100))))
      pieces.push(text.slice(at, at + 2 * NEAR));
  }
  return pieces.join('\n');
}

/** A page without what stands below headings such as "Nearby businesses", until the next one of their level. */
function withoutOthers(html: string): string {
  let others = Number.POSITIVE_INFINITY;
  const parts = html.split(/(?=<h[1-6][\s>])/i).filter((part) => {
    const level = Number(part[2]);
    if (level > others) return false;
    const [heading = ''] = part.slice(0, LONGEST_HEADING).split(/<\/h/i);
    const isOthers = level > 1 && OTHERS.test(heading);
    others = isOthers ? level : Number.POSITIVE_INFINITY;
    return !isOthers;
  });
  return parts.join('');
}
