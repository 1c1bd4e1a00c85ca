import { type Box, BoxedLines, type ShownLine } from './boxed-lines.ts';
import { plainText, readable } from './plain-text.ts';

/** All other tags stand in a line of text. */
const BLOCK =
  /^(?:address|article|aside|blockquote|body|br|caption|center|d[dlt]|details|dialog|div|fieldset|fig\w+|footer|form|h[1-6r]|head|header|html|iframe|label|legend|li|main|menu|name|nav|ol|opt\w+|p|pre|price|script|section|select|summary|t(?:able|body|d|emplate|extarea|foot|h|head|itle|r)|ul)$/;
/** Also those of libraries: <sl-button>, <NextLink>. */
const LINK = /^a$|button$|link$/i;
const EMPTY = /^(?:area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr)$/;
const COMPONENT = /^[A-Z].*[a-z]|[.:-]/;
const CELL = /^(?:name|t[dh]|title)$|Cell$/;
const HEADING = /^(?:h[1-6]|summary|dt|legend)$|(?:Heading|Name|Title|-title)$/;
const NAMING_CLASS =
  /\s(?:class|className|itemprop|slot)=["'{][^"'>]*(?:(?<![a-zA-Z])(?:heading|name|title)|(?<=[a-z])(?:Heading|Name|Title))(?![a-z])/;
/** What a tag says besides. */
const TOLD = /(?<![\w@:.$[-])[\w@:.$[\]-]+=(?:"[^"]*"|'[^']*'|[^\s"'{}>]+)/g;
const FOR_PROGRAMS = /^(?:class|className|for|htmlFor|id|style|src|srcset|rel|target|data-[\w-]+)=/;

/**
 * Only sought up to the last end: behind it, each beginning would be followed through the whole rest. Editors of blocks keep
 * what a page shows in comments of their own.
 */
const COMMENT = /<!--(?! wp:\S+ \{).*?-->/gs;
/** What a program returns is no tax return, and XML marks text in its own way. */
const MARKS_OF_CODE = /^[ \t]*return(?= ?[<([{"'`])|<!\[CDATA\[|\]\]>/gm;

/**
 * All that can begin or end a box or a line: tags, the fields of components, signs, and the blank between two texts in
 * quotes, but not the "(08)" of a phone nor the comma of "$1,850".
 */
const MARK =
  /<\/?[a-z][\w.:-]*|(?<![\w@:.$#*-])[\w@:.$#*-]+=(?=["'`{])|<\?(?:php)?|<%|[%?]>|\/?>|[{}[\]|\n\t]|(?<!\$\d{1,3}(?=,\d{3})),|(?<=["'`]) (?=["'`])|\((?!0\d?\))|(?<!\(0\d?)\)/gi;
/** Of values, as in the rows of a database. */
const LIST = /^(?:\d+, ?)?['"]/;
const CLOSED_BY: Readonly<Record<string, string>> = { '}': '{', ']': '[', ')': '(', '?>': '<?', '%>': '<%' };
const PART_OF_TAG = /"[^"]*"|'[^']*'|=>|[<>{}]/g;
/** What has more braces and quotes is no tag. */
const MOST_PARTS = 500;
/** Also a link of Markdown, or the mark of a note. */
const IN_BRACKETS = /\[([^[\]{}>$\n]*)\](?:\(([^()\s]*)\))?/y;
const PRICE_BEGINS = /^\s*(?:from |@ ?)?(?:A|AUD?\s?)?\$\s?\d/i;
const SENTENCE_BEGINS = /^\s*[A-Z]/;
/** A text with its name, below which it may stand. */
const QUOTED =
  /[ \t]*(?:(?:"[^"\n]{1,80}"|'[^'\n]{1,80}'|[\w@:.$[\]()#*-]{1,80})\s{0,99}(?::|=>?)\s{0,99})?(?:"[^"\\\n<]*(?:\\.[^"\\\n<]*)*"|'[^'\\\n<]*(?:\\.[^'\\\n<]*)*'|`[^`\\<$]*(?:\\.[^`\\<$]*)*`)/y;
const IN_BRACES = /[\w@:.$#*-]{1,80}=\{[^{}<>\n]*\}/y;

/** How a line of Markdown, of plain text or of data without braces begins. What is set in below it belongs to it. */
const BEGINNING = new RegExp(
  String.raw`(?<blanks>[ \t]*)(?:(?=(?<parent>[^\n]*)\n\k<blanks>[ \t]+[^\s])|)` +
    String.raw`(?:(?<heading>(?:#{1,6}|%?h[1-6][\w.#-]*)(?= ))|(?<row>\|)` +
    String.raw`|(?<item>(?:[-*+]|\d{1,3}[.)])(?= ))|(?=(?<table>\[+[\w.'" -]+\]+)[ \t]*(?:\n|$))` +
    String.raw`|(?=[^\n]*?(?<sign>\t(?=\S)|\|(?= ))|[^\n]*?(?<comma>,)[^\s\d][^\n]*,[^\s\d])|)`,
  'y',
);

/** A text as a reader sees it, and behind it what its tags tell besides, such as descriptions and phone links. */
export function shownLines(source: string): ShownLine[] {
  const text = plainText(source);
  const endOfComments = text.lastIndexOf('-->') + 3;
  const uncommented = text.slice(0, endOfComments).replaceAll(COMMENT, '') + text.slice(endOfComments);
  return new Reader(uncommented.replaceAll(MARKS_OF_CODE, '')).read();
}

class Reader {
  readonly #source: string;
  readonly #page = new BoxedLines();
  readonly #told: ShownLine[] = [];
  #at = 0;
  /** Where the last tag ended. */
  #tagEnd = 0;

  constructor(source: string) {
    this.#source = source;
  }

  read(): ShownLine[] {
    this.#beginLine();
    while (this.#at < this.#source.length) {
      MARK.lastIndex = this.#at;
      const mark = MARK.exec(this.#source);
      const text = this.#source.slice(this.#at, mark?.index);
      // "Call-out<b>$120" is shown as two words.
      this.#page.write(text.startsWith('$') && this.#at === this.#tagEnd ? ` ${text}` : text);
      this.#at += text.length;
      if (mark) this.#readMark(mark[0]);
    }
    this.#page.endLine();
    return [...this.#page.lines, ...this.#told];
  }

  #readMark(mark: string): void {
    const page = this.#page;
    const { form, opener } = page.box;
    const inBrackets = mark === '[' && this.#take(IN_BRACKETS);
    if (inBrackets) {
      const [whole, text, link] = inBrackets;
      const isPicture = this.#source[inBrackets.index - 1] === '!';
      if (!isPicture && !text!.startsWith('^')) page.write(link ? text! : whole);
      if (link) this.#tell(link);
    } else if (/^<\/?[a-z]/i.test(mark)) this.#readTag(mark);
    else if (mark.endsWith('=') && form === 'code') this.#readField(mark);
    else {
      this.#at += mark.length;
      const opened = CLOSED_BY[mark];
      if (mark === '\n') this.#endFileLine();
      else if (mark.startsWith('<')) page.open(mark.slice(0, 2), { form: 'code' });
      else if (mark.endsWith('>') && opener === '<') {
        page.close('<');
        if (mark === '/>') page.closeInnermost();
      } else if (/^[{[(]$/.test(mark) && this.#opensData(mark, form)) {
        page.open(mark, { form: 'code', ...(page.isNamed && { by: 'field' }) });
        this.#writeQuoted();
      } else if (opened && page.isOpen(opened)) page.close(opened);
      else if ((mark === ',' || mark === ' ') && form === 'code') {
        page.endLine();
        this.#writeQuoted();
      } else if (
        /^[|,\t]$/.test(mark) &&
        page.isOpen(mark) &&
        (mark !== ',' || /[^\s\d]/.test(this.#source[this.#at] ?? ' '))
      ) {
        page.close('td');
        page.open('td', { by: 'field' });
      } else page.write(mark);
    }
  }

  /** In a text, most brackets only hold a remark. */
  #opensData(bracket: string, form: Box['form']): boolean {
    if (form === 'code' || bracket === '{') return true;
    return form === 'lines' && (bracket === '[' || LIST.test(this.#source.slice(this.#at, this.#at + 9)));
  }

  /** What stands here, if it has this form. It is passed over then. */
  #take(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.#at;
    const found = pattern.exec(this.#source);
    if (found) this.#at = pattern.lastIndex;
    return found;
  }

  #writeQuoted(): void {
    const quoted = this.#take(QUOTED);
    if (quoted) this.#page.write(quoted[0]);
  }

  /** price="$89" or price={89}, each in a line of its own. What holds more, such as a list, is read on. */
  #readField(name: string): void {
    this.#page.endLine();
    const field = this.#take(QUOTED) ?? this.#take(IN_BRACES);
    if (!field || !FOR_PROGRAMS.test(name)) this.#page.write(field ? field[0] : name);
    if (field) this.#page.endLine();
    else this.#at += name.length;
  }

  #endFileLine(): void {
    const page = this.#page;
    for (const opener of ['|', ',', '\t', '#']) page.close(opener);
    if (page.box.form !== 'code') this.#beginLine();
    else {
      page.endLine();
      this.#writeQuoted();
    }
  }

  #beginLine(): void {
    const page = this.#page;
    const start = this.#at;
    const { blanks, parent, heading, row, item, table, sign, comma } = this.#take(BEGINNING)!.groups!;
    const isLoose = page.box.form === 'lines';
    const isEmpty = this.#source[start + blanks!.length] === '\n';
    if (!isLoose && !heading && !row && !isEmpty) {
      // In a tag, a paragraph may be broken anywhere.
      this.#at = start;
      page.write(' ');
      return;
    }
    page.endLine();
    if (isEmpty) return;
    if (isLoose) {
      // [services.prices] belongs to [services], however far they are set in.
      const indent = table ? table.split('.').length - 100 : blanks!.length;
      while (page.box.opener === '' && page.box.indent >= indent) page.closeInnermost();
      if (item || table || parent) page.open('', { indent });
    }
    if (heading) page.open('#', { by: 'heading' });
    const separator = row ?? (isLoose ? (sign ?? comma) : undefined);
    if (separator) {
      page.open(separator, {});
      page.open('td', { by: 'field' });
    }
  }

  #readTag(mark: string): void {
    const page = this.#page;
    const start = this.#at;
    const isClosing = mark[1] === '/';
    const written = mark.slice(isClosing ? 2 : 1);
    const isComponent = COMPONENT.test(written);
    const name = isComponent ? written : written.toLowerCase();
    const end = isComponent && !isClosing ? start + mark.length : this.#endOfTag();
    if (end === null) {
      page.write(mark);
      this.#at += mark.length;
      return;
    }
    const isBehindTag = !/\S/.test(this.#source.slice(this.#tagEnd, start));
    this.#at = end;
    this.#tagEnd = end;
    if (isClosing) {
      page.close(name);
      return;
    }
    // What a button says stands alone. So does a price in a tag of its own between others: <i>Mowing</i> <b>$55</b> <i>Book</i>.
    const text = this.#source.slice(end, end + 40);
    const standsAlone =
      LINK.test(name) || PRICE_BEGINS.test(text) || (page.endsWithPrice && SENTENCE_BEGINS.test(text));
    if (isBehindTag && page.hasWords && standsAlone) page.endLine();
    else if (isBehindTag) page.write(' ');
    const tag = this.#source.slice(start, end);
    const isNaming = NAMING_CLASS.test(tag);
    const isBlock = isComponent || isNaming || BLOCK.test(name);
    page.open(name, {
      isInline: !isBlock,
      by: CELL.test(name) ? 'field' : isNaming || HEADING.test(name) ? 'heading' : undefined,
      ...((isBlock || page.box.form === 'code') && {
        form: name === 'script' ? 'code' : name === 'pre' ? 'lines' : 'tags',
      }),
    });
    // In data, it has no sign.
    if (name === 'price') page.write('price: ');
    if (isComponent) {
      page.open('<', { form: 'code' });
      return;
    }
    for (const [field] of tag.matchAll(TOLD)) if (!FOR_PROGRAMS.test(field)) this.#tell(field);
    if (EMPTY.test(name) || tag.endsWith('/>')) page.close(name);
    else if (name === 'style') this.#at = Math.max(this.#source.indexOf('</style', end), end);
  }

  #tell(text: string): void {
    this.#page.tell(text);
    this.#told.push({ text: readable(text), told: '', level: -1, name: null });
  }

  #endOfTag(): number | null {
    PART_OF_TAG.lastIndex = this.#at + 1;
    let braces = 0;
    for (let count = 0; count < MOST_PARTS; count += 1) {
      const part = PART_OF_TAG.exec(this.#source);
      if (!part || (part[0] === '<' && braces === 0)) return null;
      if (part[0] === '{') braces += 1;
      if (part[0] === '}') braces -= 1;
      if (part[0] === '>' && braces <= 0) return PART_OF_TAG.lastIndex;
    }
    return null;
  }
}
