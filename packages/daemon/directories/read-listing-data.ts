import { TagParser } from '../sources/web/flat-parser.ts';

/** What a page tells search engines of a business. Empty is what it leaves out. */
interface DataOfThing {
  name: string;
  telephone: string;
  /** With the suburb alone, the business has no address for visitors. */
  address: string;
}

/** Other things with an "itemprop" are parts of the business, as its address and its reviews are. */
const NEXT_THING = /^(?:itemListElement|item)?$/;

/** What a page tells search engines of each business, and the numbers behind its buttons. */
export function readListingData(html: string): { data: DataOfThing[]; numbers: string[] } {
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
      const field = fieldOf(itemprop);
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

/** Where data stands among the text, its elements are marked with what they hold: "name", "addressLocality". */
function fieldOf(itemprop = ''): keyof DataOfThing | null {
  if (itemprop === 'name' || itemprop === 'telephone') return itemprop;
  return /address|postalCode/i.test(itemprop) ? 'address' : null;
}

function thingsIn(json: string): DataOfThing[] {
  const things: DataOfThing[] = [];
  try {
    JSON.parse(json, (_key, value) => {
      if (typeof value?.name === 'string' && (value.telephone || value.address)) {
        const { name, telephone, address } = value;
        things.push({ name, telephone: textOf(telephone), address: textOf(address) });
      }
      return value;
    });
  } catch {
    // Search engines can't read it either.
  }
  return things;
}

/** Of an object, only what an address has: it can hold another business, whose text would hold all that follow. */
function textOf(value: unknown): string {
  if (Array.isArray(value)) return value.map(textOf).join('\n');
  if (typeof value !== 'object' || value === null) return String(value ?? '');
  const { streetAddress = '', addressLocality = '', postalCode } = value as Record<string, unknown>;
  return `${streetAddress} ${addressLocality} ${postalCode ? `postalCode ${postalCode}` : ''}`;
}
