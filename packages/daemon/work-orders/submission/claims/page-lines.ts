import { plainText, readable } from './plain-text.ts';

/** What is shown as one line: a paragraph, an item of a list, a cell. In data, each field is one. */
export interface PageLine {
  text: string;
  /** By how many signs it is set apart from the line before: ends of lines and fields, tags and brackets. */
  gap: number;
  /**
   * 1 to 6 for a heading, and 0 for what names nothing below it. What names one entry alone, as a field called "name" does,
   * has ENTRY_NAME or more: the farther it is indented, the more.
   */
  level: number;
  /** In a table, what stands at the beginning of its row and at the top of its column, and the cells between. */
  heads: readonly [row: string, column: string, ...between: string[]];
}

/** What a reader never sees. Some blocks of WordPress keep what they show in a comment, others have it behind theirs. */
const HIDDEN = [
  [/<!--(?! wp:\S+ \{(?:(?!<!--|-->).)*(?:\$\s?\d|"price":|\/--)).*?-->/gs, '-->'],
  [/<style\b.*?<\/style>/gs, '</style>'],
] as const;
/** What only a browser or a program reads. */
const FOR_PROGRAMS = [
  /<!doctype\b[^<>]*>/gi,
  // Where a text for a page belongs: "Page: /mini-detail".
  /^[ \t]*\**page:\** \/\S*$/gim,
  // The tags that a picture is drawn with.
  /<\/?(?:svg|g|path|circle|ellipse|line|mask|poly\w+|rect|stop|symbol|use)\b[^<>]*>/g,
  // Attributes, also such as onClick={() => call({ now: true })}.
  /\s(?:align|aria-(?!label=|description=)\w+|charset|class|className|for|height|htmlFor|id|item(?:prop|ref|scope|type)|key|lang|loading|rel|role|rowspan|scope|slot|src|srcset|style|target|type|valign|width|xmlns|on[A-Z]\w*|data-[\w-]+)=(?:"[^"]*"|'[^']*'|\{(?:[^{}]|\{[^{}]*\}){0,2000}\}|[^\s"'{}<>]+)/g,
  // Of a link, the number that it calls is told.
  /\s(?:href|to)=(?:"[^"\d]*"|'[^'\d]*'|[^\s"'{}<>\d]+(?=[\s>]))/g,
  // What a program returns is no tax return.
  /^[ \t]*return(?= ?[<([{"'`])/gm,
  // Nor is a component named after what it shows. What is in its brackets stays where it may be shown.
  /^(?:(?:export )?(?:default )?(?:async )?function \w*|(?:export )?const \w+ = |export default )\([^()<"'`\d]*\)(?: =>)?/gm,
  // Nor does a field say anything whose value is a type: { question: string; answer?: string }.
  /(?<![\w$])[\w$]{1,40}\??: (?:string|number|boolean|[\w.]*ReactNode)(?=\s*(?:[;,)}]|$))/gm,
  // Nor does a function's name tell what it is given: {{ row("Tap repair", "$89") }}.
  /(?<![\w$.])[\w$.]{1,40}(?=\(["'`])/g,
];

/** The title that a page of Markdown begins with stands above its headings. */
const TITLE_IN_FRONT = /^(\n(?:---|\+\+\+)\n(?:.+\n)*?)title ?[:=] /;

/** All other tags set apart what they hold. */
const INLINE =
  /^(?:a|abbr|b|bdi|big|button|cite|code|data|del|em|font|i|img|input|ins|kbd|mark|picture|q|s|samp|small|span|strike|strong|su[bp]|time|u|var|wbr)$/;
/** In these, lines are those of the file. */
const OF_LINES = /^(?:script|pre|template|br|hr)$/;
const HEADING = /^(?:h[1-6]|summary|caption|dt|legend|name|title)$/;
/** So many cells of a row can tell what the next ones are for. */
const MOST_CELLS = 5;
/** The level below all headings. */
export const ENTRY_NAME = 7;
/** In characters. Each step farther in can be one more heading above all that follows. */
const DEEPEST_INDENT = 40;
/** In Markdown, a whole line is bold to head what is below it, or to stand out: "**$95**", "**Call today!**". */
const BOLD_HEADING = /^\*\*[^*$]+(?<![.!])\*\*$/;
const NAMING_FIELD = /^["'*]*(?:heading|name|q|question|title)["'*]*\s?(?:=>?|:)\**\s?/i;
const ATTRIBUTE = /[^\s=]+\s?=\s?(?:"[^"]+"|'[^']+'|\{[^{}]+\}|[^\s"'{}]+)/g;

/** A tag with its attributes, but for those that hold data: that is read like any other. */
const TAG = String.raw`<(?<closing>\/?)(?<tag>[a-z][\w.:-]*)(?<attributes>(?:\s+[^\s"'{}<>=/]+(?:\s?=\s?(?:"[^"]*"|'[^']*'|\{[^{}<>\n]*\}|[^\s"'{}<>]+))?){0,100})(?:\s*\/?>)?`;
/** A link or picture of Markdown, and the mark of a note. */
const LINK = String.raw`!?\[(?<link>[^[\]{}>$\n]*)\]\((?<address>[^()\s]*)\)|\[\^[^[\]\n]*\]`;
/** What a line of Markdown begins with, of a text for a page ("H2: Wash"), or of a template without brackets ("h3.name Wash"). */
const ITEM = String.raw`(?:[-*+]|\d{1,3}[.)]) `;
const TITLE = String.raw`(?:#{1,6} )?\**h[1-6]\**:\**|\[h[1-6]\]|#{1,6} |%?h[1-6](?=[ .#])`;
/** What texts for pages call parts that no visitor sees under these names: "Meta description: Check-ups from $75". */
const PART = String.raw`["'*]*(?:meta|(?:meta|og|page|seo)[ _-]?(?:title|desc(?:ription)?)|title(?: tag|(?= \()))(?: \(\d+ char\w*\))?["'*]*(?:\s?[:=]\**|(?=\n))`;
const ROW = String.raw`\|(?=[^\n]*\|)`;
const ELEMENT = String.raw`(?:(?:%?[a-z]{0,10}(?:[.#][a-z][\w-]*)+|d[dlt]|div|li|ol|p|span|strong|t[dr]|ul)(?=[ \n]))`;
/** With the name of a field, if one comes next. */
const NEW_LINE = String.raw`\n(?<blank>[ \t]*\n)*(?<indent>[ \t]*)(?<mark>(?:${ITEM})?(?<title>${TITLE})|${ITEM}|(?<row>${ROW}))?(?<part>${PART})?${ELEMENT}?(?=(?<field>["']?[\w$-]{1,40}["']?\s?[:=])?)`;
/** A comma that ends a field, and none in a sentence or a number, nor in "Deadlock, fitted: from $210". */
const COMMA = String.raw`,(?=\s*(?:["'\`{[]|price: |[\w$-]{1,40}["']?\s?(?::|=>?)\s?(?!\w+ \$)["'\`{[\w])|[^\s\d])`;
const BRACKET = String.raw`[{}[\]]|<[?%](?:php|=)?|[?%/]>`;

/** What sets texts apart. A file is read as texts with such signs between them, and each widens the gap. */
const SIGN = new RegExp([TAG, LINK, NEW_LINE, String.raw`(?<cell>[|\t])`, BRACKET, COMMA].join('|'), 'gi');
const SAYS_SOMETHING = /[\p{L}\d$]/u;
/** In characters: whoever breaks lines by hand doesn't do so before. */
const LEAST_WRAPPED = 50;

/** A text as a reader sees it, line by line, with what its tags tell besides, such as descriptions and phone links. */
export function pageLines(source: string): PageLine[] {
  const text = `\n${withoutHidden(plainText(source))}`.replace(TITLE_IN_FRONT, '$1# ');
  const reader = new PageReader();
  let at = 0;
  for (const sign of text.matchAll(SIGN)) {
    reader.write(text.slice(at, sign.index));
    at = sign.index + sign[0].length;
    reader.readSign(sign);
  }
  reader.write(text.slice(at));
  reader.endLine();
  return reader.lines;
}

function withoutHidden(text: string): string {
  let shown = text;
  for (const [hidden, end] of HIDDEN) {
    // Behind the last end, each beginning would be followed through the whole rest.
    const last = shown.lastIndexOf(end) + end.length;
    shown = shown.slice(0, last).replaceAll(hidden, '') + shown.slice(last);
  }
  return FOR_PROGRAMS.reduce((left, each) => left.replaceAll(each, ''), shown);
}

class PageReader {
  readonly lines: PageLine[] = [];
  #text = '';
  /** How much of it stands in earlier lines of the file. */
  #wrapped = 0;
  /** Signs since the last line. */
  #gap = 0;
  #level = 0;
  /** How far the line of the file is indented. */
  #indent = 0;
  /** What tags tell that stand in the line, to come behind it. */
  #told: string[] = [];
  /** Tags in the line since its last word. */
  #tags = 0;
  /** Text of a tag, in which a line may be broken anywhere. */
  #isInTag = false;
  /** The cell of a table that is read, its row as far as it is read, and what the first row calls the columns. */
  #cell = 0;
  #cells: string[] = [];
  #columns: readonly string[] | null = null;
  /** The last cell is one of a head. */
  #isHead = false;

  readSign({ 0: sign, groups }: RegExpExecArray): void {
    const { closing, tag, attributes, link, address, cell } = groups!;
    if (tag) this.#readTag(tag, closing !== '', attributes!, sign.endsWith('/>'));
    else if (link !== undefined) {
      this.write(link);
      this.#told.push(address!);
    } else if (sign.startsWith('\n')) this.#readNewLine(groups!);
    else {
      this.endLine();
      if (cell && this.#cell > 0) this.#cell += 1;
    }
  }

  #readNewLine({ blank, indent, mark, title, row, part, field }: Record<string, string | undefined>): void {
    const isLong = this.#text.length - this.#wrapped >= LEAST_WRAPPED;
    const isWrapped = isLong || (this.#isInTag && /\S/.test(this.#text));
    if (isWrapped && !blank && !mark && !part && !field) {
      this.write(' ');
      this.#wrapped = this.#text.length;
      return;
    }
    this.endLine(1 + Number(blank !== undefined) + Number(mark !== undefined));
    this.#indent = Math.min(indent!.length, DEEPEST_INDENT);
    if (blank) this.#endTable();
    if (row) {
      this.#beginRow();
      this.#cell = 1;
    }
    if (title) this.#level = Number(/\d/.exec(title) ?? title.trim().length);
  }

  #readTag(written: string, isClosing: boolean, attributes: string, isWhole: boolean): void {
    // Old pages have their tags in capitals, and components are mostly named after what they show.
    const tag = written.toLowerCase();
    const isInline = INLINE.test(tag);
    if (isInline) this.#tags += 1;
    else {
      this.endLine();
      this.#isInTag = !isClosing && !OF_LINES.test(tag);
    }
    if (tag === 'table') this.#endTable();
    if (tag === 'tr' && !isClosing) this.#beginRow();
    if (/^t[dh]$/.test(tag) && !isClosing) {
      this.#cell += 1;
      this.#isHead = tag === 'th';
    }
    // In data, it has no sign.
    if (written === 'price' && !isClosing) this.write('price: ');
    if (isClosing && !isInline) this.#level = 0;
    // A cell across a table names the rows below it.
    else if (/\bcolspan=/i.test(attributes)) this.#level = ENTRY_NAME - 1;
    else if (HEADING.test(tag)) this.#level = Number(tag[1]) || ENTRY_NAME;
    this.#told.push(...(attributes.match(ATTRIBUTE) ?? []));
    // What <Icon name="van" /> and <meta name="viewport"> are called names nothing else.
    const isComponent = /^[A-Z][a-z]|-/.test(written);
    if (!isInline) this.#tell(isComponent && (!isWhole || /\d/.test(attributes)));
  }

  write(text: string): void {
    if (/\S/.test(text) && this.#tags > 0) {
      if (this.#tags > 1 && /\S/.test(this.#text) && /^\s*[A-Z$]/.test(text)) this.endLine(0);
      // "$", "6" and "9" are one price, but "$120" and "30 minutes" or "Call-out" and "$120" say two things.
      else if (
        (this.#tags > 1 && !/\$(?:\n\d|[\d.,]+\n\d+\s*$)|\n[.,]/.test(`${this.#text}\n${text}`)) ||
        text.startsWith('$')
      )
        this.#text += ' ';
      this.#tags = 0;
    }
    this.#text += text;
  }

  endLine(signs = 1): void {
    const text = readable(this.#text);
    this.#text = '';
    this.#wrapped = 0;
    this.#tags = 0;
    const label = text.replace(NAMING_FIELD, '');
    if (label !== text) this.#level ||= ENTRY_NAME + this.#indent;
    if (this.#cell === 0 && BOLD_HEADING.test(text)) this.#level ||= ENTRY_NAME - 1;
    if (SAYS_SOMETHING.test(label)) {
      const between = this.#cells.slice(2, Math.min(this.#cell, MOST_CELLS)).filter(Boolean);
      const heads = [this.#cells[1] ?? '', this.#columns?.[this.#cell] ?? '', ...between] as const;
      this.#addLine(text, this.#level, heads);
      this.#cells[this.#cell] = text;
      this.#level = 0;
    }
    this.#tell();
    this.#gap += signs;
  }

  #tell(isEntry = false): void {
    for (const told of this.#told.map(readable)) {
      this.#addLine(told, isEntry && NAMING_FIELD.test(told) ? ENTRY_NAME + this.#indent : 0);
      this.#gap += 1;
    }
    this.#told = [];
  }

  #addLine(text: string, level: number, heads: PageLine['heads'] = ['', '']): void {
    this.lines.push({ text, gap: this.#gap, level, heads });
    this.#gap = 0;
  }

  #beginRow(): void {
    // A row with a price names no columns: "Oven clean | from $60 a visit".
    const isNaming = this.#isHead || !/\$\s?\d/.test(this.#cells.join(' '));
    if (this.#cells.length > 0) this.#columns ??= isNaming ? this.#cells : [];
    this.#cells = [];
    this.#cell = 0;
  }

  #endTable(): void {
    this.#beginRow();
    this.#columns = null;
  }
}
