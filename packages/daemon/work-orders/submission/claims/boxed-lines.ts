import { readable } from './plain-text.ts';

/** What a browser shows as one line: a paragraph, an item of a list, a cell. In data, each field is one. */
export interface ShownLine {
  text: string;
  /** What its tags tell besides, as a phone link does. */
  told: string;
  /** How many boxes hold both this line and the one before it: sections, cards, rows, and braces in data. */
  level: number;
  /** What of it can name the prices around it. */
  name: Name | null;
}

interface Naming {
  /** Of fields and cells the first counts, of headings the nearest. */
  by: 'field' | 'heading';
  /** So many boxes hold both it and them: those of a cell stand in its row, those of a heading anywhere. */
  within: number;
}

interface Name extends Naming {
  text: string;
  /** It stands in an inner box, as that of a picture does, and counts where the box around it has none. */
  isPart: boolean;
}

/** A part of a page or of data that belongs together. */
export interface Box {
  /** What it began with: the name of a tag, or a sign. */
  opener: string;
  /** It stands in a line of text. */
  isInline: boolean;
  /** How it is written: as Markdown, in which each line of the file is one, as tags, in which none is, or as a program. */
  form: 'lines' | 'tags' | 'code';
  naming: Naming | null;
  /** How far its first line is set in, where what is set in further belongs to it. */
  indent: number;
}

const PAGE: Box = {
  opener: '',
  isInline: false,
  form: 'lines',
  naming: null,
  indent: Number.NEGATIVE_INFINITY,
};
const NAMING_FIELD = /^[:"']?(?:heading|name|title)["']?\s?(?::|=)/i;

/** Of {"title": {"rendered": "Call-out"}} */
const KEY = /^["']?[\w-]+["']?\s?:\s(?=["'])/;

/** Collects lines with the boxes that they stand in. */
export class BoxedLines {
  readonly lines: ShownLine[] = [];
  readonly #boxes: Box[] = [];
  /** How many are open, by what they began with. */
  readonly #open = new Map<string, number>();
  #text = '';
  #told = '';
  #name = '';
  /** Where the line that is being written stands; null before its first word. */
  #place: { level: number; naming: Naming | null } | null = null;
  /** The fewest boxes that were open since the last word. */
  #level = 0;

  /** The innermost that is open. */
  get box(): Box {
    return this.#boxes.at(-1) ?? PAGE;
  }

  isOpen(opener: string): boolean {
    return Boolean(this.#open.get(opener));
  }

  write(text: string): void {
    this.#text += text;
    if (!/\S/.test(text)) return;
    const { naming } = this.box;
    this.#place ??= { level: this.#level, naming };
    if (naming) this.#name += ` ${text}`;
    this.#level = this.#boxes.length;
  }

  get hasWords(): boolean {
    return this.#place !== null;
  }

  get endsWithPrice(): boolean {
    return /\$\s?[\d,.]+\s*$/.test(this.#text.slice(-20));
  }

  /** What is written here names what is in the next box: {"title": {"rendered": "Call-out"}}. */
  get isNamed(): boolean {
    return this.box.form === 'code' && NAMING_FIELD.test(this.#text.trimStart());
  }

  tell(text: string): void {
    this.#told += text;
  }

  endLine(): void {
    const text = readable(this.#text);
    const place = this.#place;
    if (place && /[\p{L}\d$]/u.test(text)) {
      this.lines.push({
        text,
        told: this.#told,
        level: place.level,
        name: this.#nameOf(text, place.naming),
      });
    } else if (place) this.#level = Math.min(this.#level, place.level);
    this.#text = '';
    this.#told = '';
    this.#name = '';
    this.#place = null;
  }

  #nameOf(text: string, naming: Naming | null): Name | null {
    if (this.box.form !== 'tags' && NAMING_FIELD.test(text)) {
      // Of {"price": 89, "itemOffered": {"name": "Call-out"}}, but not what the next one in a list is called.
      const isPart = this.box.opener === '<' || this.#boxes.at(-2)?.opener === '{';
      return { text, by: 'field', within: this.#boxes.length - Number(isPart), isPart };
    }
    return naming && { ...naming, text: readable(this.#name).replace(KEY, ''), isPart: false };
  }

  /** Whatever isn't said is as in the box around it. */
  open(
    opener: string,
    {
      by,
      isInline = false,
      indent = 0,
      form = this.box.form,
    }: Partial<Omit<Box, 'opener' | 'naming'>> & { by?: Naming['by'] | undefined },
  ): void {
    if (!isInline) this.endLine();
    const inherited = isInline ? this.box.naming : null;
    const naming = by ? { by, within: by === 'field' ? this.#boxes.length : 0 } : inherited;
    this.#boxes.push({ opener, isInline, form, naming, indent });
    this.#open.set(opener, (this.#open.get(opener) ?? 0) + 1);
  }

  /** With all that was left open in it. */
  close(opener: string): void {
    while (this.isOpen(opener)) if (this.closeInnermost() === opener) return;
  }

  closeInnermost(): string {
    if (!this.box.isInline) this.endLine();
    const { opener } = this.#boxes.pop()!;
    this.#open.set(opener, this.#open.get(opener)! - 1);
    this.#level = Math.min(this.#level, this.#boxes.length);
    return opener;
  }
}
