import { type Handler, Parser } from 'htmlparser2';

/**
 * Takes every element for an empty one, for readers to whom it doesn't matter what is inside what. Of a page that
 * closes none of its elements, the list of those that are open would take minutes.
 */
export class FlatParser extends Parser {
  protected override isVoidElement(): boolean {
    return true;
  }
}

/** Tells of the end tags too, which for a flat reader belong to nothing. */
export class TagParser extends FlatParser {
  readonly #html: string;
  readonly #closed: (tag: string) => void;

  constructor(html: string, closed: (tag: string) => void, handler: Partial<Handler>) {
    super(handler);
    this.#html = html;
    this.#closed = closed;
  }

  override onclosetag(start: number, end: number): void {
    super.onclosetag(start, end);
    this.#closed(this.#html.slice(start, end).toLowerCase());
  }
}
