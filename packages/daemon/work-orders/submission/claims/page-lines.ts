import { plainText, readable } from './plain-text.ts';

/** What is shown as one line: a paragraph, an item of a list, a cell. In data, each field is one. */
export interface PageLine {
  text: string;
  /** By how many signs it is set apart from the line before: ends of lines and fields, tags and brackets. */
  gap: number;
  /** It names what stands around it: a heading, or a field called "name". */
  isLabel: boolean;
  /** Its row in a table, and what the head of its column says there. */
  row: number;
  column: string;
}

/** All other tags set apart what they hold. */
const INLINE =
  /^(?:a|abbr|b|bdi|big|button|cite|code|data|del|em|font|i|img|input|ins|kbd|mark|picture|q|s|samp|small|span|strike|strong|su[bp]|svg|time|u|var|wbr)$/;
const HEADING = /^(?:h[1-6]|summary|caption|dt|legend|name|title)$|(?:Heading|Name|Title|-title)$/;
const NAMING_FIELD = /^["']?(?:heading|name|title)["']?\s?(?:=>?|:)\s?/i;
const FOR_PROGRAMS =
  /^(?:aria-(?!label$|description$)\w+|charset|class|className|for|height|htmlFor|id|key|lang|loading|rel|role|scope|slot|src|srcset|style|target|type|width|xmlns|on[A-Z]\w*|data-[\w-]+)$/;
/** What these are drawn with says nothing. */
const DRAWING = /^(?:svg|g|path|circle|ellipse|line|mask|poly\w+|rect|stop|symbol|use)$/;

/**
 * Only sought up to the last end: behind it, each beginning would be followed through the whole rest. Editors of blocks keep
 * what a page shows in comments of their own.
 */
const COMMENT = /<!--(?! wp:\S+ \{).*?-->/gs;
/** What a program returns is no tax return. */
const RETURN = /^[ \t]*return(?= ?[<([{"'`])/gm;
/** Nor does a function's name tell what it is given: {{ row("Tap repair", "$89") }}. */
const CALLED = /(?<![\w$.])[\w$.]{1,40}(?=\(["'`])/g;

const SIGN = new RegExp(
  [
    '(?<tag><\\/?[a-z][\\w.:-]*)',
    // A link of Markdown, and the mark of a note.
    '!?\\[(?<link>[^[\\]{}>$\\n]*)\\]\\((?<address>[^()\\s]*)\\)|\\[\\^[^[\\]\\n]*\\]',
    '(?<line>\\n)[ \\t]*(?<mark>(?:[-*+]|\\d{1,3}[.)]) |#{1,6} |%?h[1-6](?=[ .#])|(?=\\n))?',
    '(?<cell>[|\\t])',
    // A comma that ends a field, and the blank between two texts in quotes.
    '(?<other>[{}[\\]]|<[?%](?:php|=)?|[?%]>|,(?=\\s*(?:["\'`{[]|[\\w$-]{1,40}["\']?\\s?(?::|=>?)\\s?["\'`{[\\w$])|[^\\s\\d])|(?<=["\'`]) (?=["\'`])|(?<=["\'\\d,;] )(?:#|//) )',
  ].join('|'),
  'gi',
);
const ATTRIBUTE =
  /\s*(?:([^\s"'{}<>=/]+)(?:\s?=\s?(?:"([^"]*)"|'([^']*)'|\{([^{}<>\n]*)\}|([^\s"'{}<>=]+)))?|\/(?!>))/y;
/** The value of a field that only a program reads. */
const BRACES = /=\{(?:[^{}]|\{[^{}]*\}){0,2000}\}/y;
const SAYS_SOMETHING = /[\p{L}\d$]/u;
const PRICE_BEGINS = /^\s*(?:from |@ ?)?(?:A|AUD?\s?)?\$\s?\d/i;
/** In characters: whoever breaks lines by hand doesn't do so before. */
const LEAST_WRAPPED = 50;
const ANOTHER_FIELD = /^\s*["']?[\w$-]{1,40}["']?\s?(?::|=)/;

/** A text as a reader sees it, line by line, with what its tags tell besides, such as descriptions and phone links. */
export function pageLines(source: string): PageLine[] {
  const text = plainText(source);
  const endOfComments = text.lastIndexOf('-->') + 3;
  const uncommented = text.slice(0, endOfComments).replaceAll(COMMENT, '') + text.slice(endOfComments);
  return new PageReader(`\n${uncommented.replaceAll(RETURN, '').replaceAll(CALLED, '')}`).read();
}

class PageReader {
  readonly #source: string;
  readonly #lines: PageLine[] = [];
  readonly #lastStyle: number;
  #at = 0;
  #text = '';
  /** Signs since the last line. */
  #gap = 0;
  #isLabel = false;
  /** What tags tell that stand in the line, to come behind it. */
  #told: string[] = [];
  /** Tags in the line since its last word. */
  #tags = 0;
  /** What stands here is text of a tag, in which a line may be broken anywhere. */
  #isWrapped = false;
  /** How many braces are open, and in how many of them a tag goes on. */
  #braces = 0;
  readonly #openTags: number[] = [];
  /** Where the line stands in a table, and what the first row says. */
  #isInTable = false;
  #row = 0;
  #cell = 0;
  #heads: string[] = [];

  constructor(source: string) {
    this.#source = source;
    this.#lastStyle = source.lastIndexOf('</style');
  }

  read(): PageLine[] {
    const source = this.#source;
    while (this.#at < source.length) {
      SIGN.lastIndex = this.#at;
      const sign = SIGN.exec(source);
      this.#write(source.slice(this.#at, sign?.index));
      this.#at = sign ? SIGN.lastIndex : source.length;
      if (sign) this.#readSign(sign[0], sign.groups!);
    }
    this.#endLine();
    return this.#lines;
  }

  #readSign(
    sign: string,
    { tag, link, address, line, mark, cell, other }: Record<string, string | undefined>,
  ): void {
    if (tag) this.#readTag(tag);
    else if (link !== undefined) {
      if (!sign.startsWith('!')) this.#write(link);
      this.#told.push(address!, ...(sign.startsWith('!') ? [link] : []));
    } else if (line) this.#readNewLine(mark);
    else if (cell) {
      this.#endLine();
      this.#cell += 1;
    } else if (other) {
      this.#endLine();
      if (other === '{') this.#braces += 1;
      else if (other === '}') this.#closeBrace();
    }
  }

  #closeBrace(): void {
    this.#braces = Math.max(this.#braces - 1, 0);
    if (this.#openTags.at(-1) !== this.#braces) return;
    this.#openTags.pop();
    this.#readAttributes(true);
  }

  #readNewLine(mark: string | undefined): void {
    const next = this.#source.slice(this.#at, this.#at + 60);
    const goesOn =
      mark === undefined &&
      (this.#isWrapped ||
        (this.#text.length >= LEAST_WRAPPED &&
          !/[.!?:;,>]\s*$/.test(this.#text) &&
          !ANOTHER_FIELD.test(next)));
    if (goesOn) {
      this.#write(' ');
      return;
    }
    this.#endLine();
    if (next.startsWith('|')) this.#beginRow();
    else if (!this.#isInTable) this.#row = 0;
    if (mark) this.#gap += 1;
    if (mark && /[#h]/.test(mark)) this.#isLabel = true;
  }

  #readTag(tag: string): void {
    const isClosing = tag[1] === '/';
    const written = tag.slice(isClosing ? 2 : 1);
    const isComponent = /^[A-Z].*[a-z]|[.:-]/.test(written);
    const name = isComponent ? written : written.toLowerCase();
    const isInline = INLINE.test(name);
    if (isInline) {
      this.#tags += 1;
    } else this.#endLine();
    if (name === 'table') {
      this.#isInTable = !isClosing;
      this.#row = 0;
    }
    if (name === 'tr' && !isClosing) this.#beginRow();
    if (/^t[dh]$/.test(name) && !isClosing) this.#cell += 1;
    // In data, it has no sign.
    if (name === 'price' && !isClosing) this.#write('price: ');
    if (HEADING.test(name) || (isClosing && !isInline)) this.#isLabel = !isClosing;
    if (!isInline)
      this.#isWrapped = !isClosing && !isComponent && !/^(?:script|pre|template|br|hr)$/.test(name);
    if (name === 'style' && !isClosing && this.#at < this.#lastStyle)
      this.#at = this.#source.indexOf('</style', this.#at);
    else this.#readAttributes(isComponent, DRAWING.test(name));
  }

  /** What a tag says up to its end. */
  #readAttributes(isComponent: boolean, isDrawn = false): void {
    const first = this.#lines.length;
    while (true) {
      ATTRIBUTE.lastIndex = this.#at;
      const found = ATTRIBUTE.exec(this.#source);
      if (!found) break;
      this.#at = ATTRIBUTE.lastIndex;
      const [, name = '', ...values] = found;
      const value = values.find((each) => each !== undefined);
      if (FOR_PROGRAMS.test(name)) {
        BRACES.lastIndex = this.#at;
        if (BRACES.test(this.#source)) this.#at = BRACES.lastIndex;
      } else if (value !== undefined) {
        // Of a link, only the number that it calls.
        const isTold = !isDrawn && (name !== 'href' || /\d/.test(value));
        if (!isComponent && isTold) this.#told.push(`${name}="${value}"`);
        else if (isComponent) {
          this.#write(`${name}="${value}"`);
          this.#endLine();
        }
      } else if (this.#source.startsWith('={', this.#at)) {
        // It holds data, to be read like any other.
        this.#write(`${name}=`);
        this.#at += 1;
        this.#openTags.push(this.#braces);
        return;
      }
    }
    const end = /\s*(\/)?>/y;
    end.lastIndex = this.#at;
    const [, isEmpty] = end.exec(this.#source) ?? [];
    if (end.lastIndex > 0) this.#at = end.lastIndex;
    // What <Icon name="van" /> is called names nothing else.
    const own = isEmpty ? this.#lines.slice(first) : [];
    if (!own.some(({ text }) => /\d/.test(text))) for (const line of own) line.isLabel = false;
  }

  #write(text: string): void {
    if (/\S/.test(text) && this.#tags > 0) {
      const isOwn = PRICE_BEGINS.test(text) || /^\s*[A-Z]/.test(text);
      if (this.#tags > 1 && /\S/.test(this.#text) && isOwn) this.#endLine(0);
      // A browser joins "$", "6" and "9", but "Call-out" and "$120" are two words.
      else if ((this.#tags > 1 && !/^[\d.,]/.test(text)) || text.startsWith('$')) this.#text += ' ';
      this.#tags = 0;
    }
    this.#text += text;
  }

  #endLine(signs = 1): void {
    const text = readable(this.#text);
    this.#text = '';
    this.#tags = 0;
    const label = text.replace(NAMING_FIELD, '');
    if (label !== text) this.#isLabel = true;
    if (SAYS_SOMETHING.test(label)) {
      if (this.#row === 1) this.#heads[this.#cell] = text;
      const column = this.#row > 1 ? (this.#heads[this.#cell] ?? '') : '';
      this.#addLine(text, this.#isLabel || (this.#row > 0 && this.#cell === 1), column);
      this.#isLabel = false;
    }
    for (const told of this.#told.map(readable)) if (SAYS_SOMETHING.test(told)) this.#addLine(told);
    this.#told = [];
    this.#gap += signs;
  }

  #addLine(text: string, isLabel = false, column = ''): void {
    this.#lines.push({ text, gap: this.#gap, isLabel, row: this.#row, column });
    this.#gap = 0;
  }

  #beginRow(): void {
    this.#row += 1;
    this.#cell = 0;
    if (this.#row === 1) this.#heads = [];
  }
}
