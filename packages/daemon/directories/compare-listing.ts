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
  const own = [
    ...data.filter(({ name }) => isOwn(name)).map(({ text }) => text),
    ...nearNames(text, business),
  ].join('\n');
  const hasPhone = phones.some((phone) => hasPhoneNumber(page, phone));
  const hasStreet = addresses.some((street) => hasAddress(page, street));
  if (own === '' && ![title, h1].some((head) => head && isOwn(head))) {
    return hasPhone || hasStreet
      ? { matches: false, notes: 'It has another name.' }
      : unknown('The page does not show the business.');
  }
  const otherPhone = !hasPhone && phones.length > 0 ? phoneNumbersIn(own)[0] : undefined;
  const otherStreet = !hasStreet && addresses.length > 0 && hasAnyAddress(own);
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

interface DataOfThing {
  name: string;
  /** Its phone number and address, with the names of their fields. */
  text: string;
}

/** What the page tells search engines of each business, and the numbers behind its buttons. */
function readData(html: string): { data: DataOfThing[]; numbers: string[] } {
  const scripts: string[] = [];
  const numbers: string[] = [];
  let isData = false;
  const closed = (tag: string) => {
    if (tag === 'script') isData = false;
  };
  const parser = new TagParser(html, closed, {
    onopentag(tag, { href, type }) {
      if (tag === 'a' && href && /^tel:/i.test(href)) numbers.push(href.slice(4).replaceAll('%20', ' '));
      isData = tag === 'script' && type?.trim().toLowerCase() === 'application/ld+json';
      if (isData) scripts.push('');
    },
    ontext(text) {
      if (isData) scripts.push(scripts.pop() + text);
    },
  });
  parser.end(html);
  return { data: scripts.flatMap(thingsIn), numbers };
}

function thingsIn(json: string): DataOfThing[] {
  const things: DataOfThing[] = [];
  try {
    JSON.parse(json, (_key, value) => {
      if (typeof value?.name === 'string' && (value.telephone || value.address)) {
        const { name, telephone, address } = value;
        things.push({ name, text: JSON.stringify({ telephone, address }) });
      }
      return value;
    });
  } catch {
    // Search engines can't read it either.
  }
  return things;
}
