import { namedIn, nameFinder } from '#gsc-segments/business-names.ts';
import { TagParser } from '../sources/web/flat-parser.ts';
import { readContent } from '../sources/web/read-content.ts';
import type { Business } from './business.ts';
import { hasPhoneNumber, phoneNumbersIn } from './phone-numbers.ts';
import { hasAddress, hasAnyAddress } from './street-addresses.ts';

export interface Comparison {
  /** Null when the page doesn't show enough to tell. */
  matches: boolean | null;
  notes: string | null;
}

/** A directory's page names other businesses too. What stands this near to the name belongs to it. */
const NEAR = 500;

/** Whether a directory's page says of a business what is known of it: its name, and its phone number or address. */
export function compareListing(html: string, address: string, business: Business): Comparison {
  const { phones, addresses } = business;
  if (phones.length === 0 && addresses.length === 0) {
    return unknown(
      'No phone number or street address of the business is verified, so there is nothing to compare.',
    );
  }
  const { title, h1, text } = readContent(html, address);
  const { data, numbers } = readData(html);
  const page = [title ?? '', text, ...numbers, ...data.flatMap(Object.values)].join('\n');
  const isOwn = nameFinder(business.names);
  const told = data.filter(({ name }) => isOwn(name));
  const near = nearNames(text, business).join('\n');
  const hasPhone = phones.some((phone) => hasPhoneNumber(page, phone));
  const hasStreet = addresses.some((street) => hasAddress(page, street));
  if (told.length === 0 && near === '' && ![title, h1].some((head) => head && isOwn(head))) {
    return hasPhone || hasStreet
      ? { matches: false, notes: 'It has another name.' }
      : unknown('The page does not show the business.');
  }
  // The text near the name can be a review or a neighbour's listing, so it counts only for what the data leaves open.
  const toldIn = (field: 'telephone' | 'address') =>
    told
      .map((each) => each[field])
      .join('\n')
      .trim();
  const otherPhone =
    !hasPhone && phones.length > 0 ? phoneNumbersIn(toldIn('telephone') || near)[0] : undefined;
  const otherStreet =
    !hasStreet && addresses.length > 0 && hasAnyAddress(toldIn('address').toUpperCase() || near);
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
function nearNames(text: string, business: Business): string[] {
  const pieces: string[] = [];
  for (let at = 0; at < text.length; at += NEAR) {
    if (business.names.some(namedIn(text.slice(at, at + NEAR + 100))))
      pieces.push(text.slice(at, at + 2 * NEAR));
  }
  return pieces;
}

/** What the page tells search engines of a business. Empty is what it leaves out. */
interface DataOfThing {
  name: string;
  telephone: string;
  /** With the suburb alone, the business has no address for visitors. */
  address: string;
}

/** The fields of data that stands among the text, by their attribute "itemprop". */
const MARKED = new Map<string | undefined, keyof DataOfThing>([
  ['name', 'name'],
  ['telephone', 'telephone'],
  ['address', 'address'],
  ['streetAddress', 'address'],
  ['addressLocality', 'address'],
  ['postalCode', 'address'],
]);
/** Other things with an "itemprop" are parts of the business, as its address and its reviews are. */
const NEXT_THING = /^(?:itemListElement|item)?$/;

/** What the page tells search engines of each business, and the numbers behind its buttons. */
function readData(html: string): { data: DataOfThing[]; numbers: string[] } {
  const scripts: string[] = [];
  const numbers: string[] = [];
  const marked: DataOfThing[] = [];
  let isData = false;
  /** Where the text goes, until its element ends. */
  let open: { tag: string; field: keyof DataOfThing } | null = null;
  const closed = (tag: string) => {
    if (tag === 'script') isData = false;
    if (tag === open?.tag) open = null;
  };
  const parser = new TagParser(html, closed, {
    onopentag(tag, { href = '', type, itemscope, itemprop, content }) {
      const number = tag === 'a' && /^tel:/i.test(href) ? href.slice(4).replaceAll('%20', ' ') : '';
      if (number) numbers.push(number);
      isData = tag === 'script' && type?.trim().toLowerCase() === 'application/ld+json';
      if (isData) scripts.push('');
      if (itemscope !== undefined && NEXT_THING.test(itemprop ?? '')) {
        marked.push({ name: '', telephone: '', address: '' });
      }
      const thing = marked.at(-1);
      const field = MARKED.get(itemprop);
      // Who wrote a review has a name too.
      if (!thing || !field || (field === 'name' && thing.name.trim() !== '')) return;
      thing[field] += ` ${content ?? number}`;
      if (content === undefined && itemscope === undefined) open = { tag, field };
    },
    ontext(text) {
      if (isData) scripts.push(scripts.pop() + text);
      if (open) marked.at(-1)![open.field] += text;
    },
  });
  parser.end(html);
  return { data: [...scripts.flatMap(thingsIn), ...marked], numbers };
}

function thingsIn(json: string): DataOfThing[] {
  const things: DataOfThing[] = [];
  try {
    JSON.parse(json, (_key, value) => {
      if (typeof value?.name === 'string' && (value.telephone || value.address)) {
        const { name, telephone, address } = value;
        things.push({
          name,
          telephone: telephone ? JSON.stringify(telephone) : '',
          address: addressIn(address),
        });
      }
      return value;
    });
  } catch {
    // Search engines can't read it either.
  }
  return things;
}

function addressIn(address: unknown): string {
  if (typeof address !== 'object' || address === null) return String(address ?? '');
  if (Array.isArray(address)) return address.map(addressIn).join('\n');
  const { streetAddress = '', addressLocality = '', postalCode } = address as Record<string, unknown>;
  return `${streetAddress} ${addressLocality} ${postalCode ? `postalCode ${postalCode}` : ''}`;
}
