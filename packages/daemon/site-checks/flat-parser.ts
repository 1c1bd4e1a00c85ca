import { Parser } from 'htmlparser2';

/**
 * Takes every element for an empty one, for readers to whom it doesn't matter what is inside what. Of a page that
 * closes none of its elements, the list of those that are open would take minutes.
 */
export class FlatParser extends Parser {
  protected override isVoidElement(): boolean {
    return true;
  }
}
