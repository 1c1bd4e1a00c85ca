/** What a page for a prospect is made from. Whatever is null there is left out of it. */
export interface PitchFacts {
  name: string;
  domain: string;
  trade: string | null;
  /** As it was typed, such as "Highton, VIC 3216". */
  locality: string | null;
  suburb: string | null;
  /** A calendar day. */
  lookedOn: string;
  page: PitchedPage | null;
  mayGoogleRead: boolean | null;
  phone: PitchedPhone | null;
  map: PitchedMap | null;
  searches: { query: string; rank: number | null }[];
  answers: AnswersSeen;
}

/** The home page as it was served. */
export interface PitchedPage {
  httpStatus: number;
  /** Null for a page without one; left out where that can't be told. */
  title?: string | null;
  /** Browsers warn of a site that isn't. */
  isSecure: boolean;
  /** It asks search engines not to list it. */
  isUnlisted: boolean;
  /** Null for a page without a main heading, empty for one that holds no words; left out where that can't be told. */
  h1?: string | null;
  saysTrade: boolean;
  saysPlace: boolean;
}

/** How long the main part of the home page takes to show on a phone. */
export interface PitchedPhone {
  /** With one decimal. */
  seconds: number;
  /** Google's test of the home page, or what three of four visitors had there or on all pages. */
  seenBy: 'test' | 'visitors' | 'visitors of any page';
}

export interface PitchedMap {
  search: string;
  size: number;
  radiusKm: number;
  /** Row by row from the north-west; null where it isn't among the first 20. */
  ranks: (number | null)[];
  /** The suburbs at the ends of the two middle lines, where they are known. */
  edges: Record<'north' | 'east' | 'south' | 'west', string | null>;
}

/** Google calls a page good whose main part shows within this time. */
export const GOOD_SECONDS = 2.5;

/** Google's AI answers above the searches. Null where nobody can tell. */
export interface AnswersSeen {
  checked: number;
  present: number | null;
  /** Those that lead to the site. */
  cited: number | null;
}

/** Whether any of the answers leads to the site; null when there was none to do so. */
export function isInAnswers({ answers: { present, cited } }: PitchFacts): boolean | null {
  return present && cited !== null ? cited > 0 : null;
}

/** Whether there is anything to tell at all. */
export function isWorthSending({ page, mayGoogleRead, phone, map, searches }: PitchFacts): boolean {
  return Boolean(phone || map) || mayGoogleRead === false || searches.length > 0 || saysAnything(page);
}

/** A page that only scripts fill says nothing by itself. */
function saysAnything(page: PitchedPage | null): boolean {
  if (!page) return false;
  const { httpStatus, title, h1, isSecure, isUnlisted } = page;
  return title !== undefined || h1 !== undefined || httpStatus >= 400 || !isSecure || isUnlisted;
}

export function top3Of({ ranks }: PitchedMap): number {
  return ranks.filter((rank) => rank !== null && rank <= 3).length;
}
