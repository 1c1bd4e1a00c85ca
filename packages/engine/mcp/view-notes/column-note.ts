/** What agents are told about a view that they may query. */
export interface ViewNote {
  /** What one row is. */
  grain: string;
  description: string;
  /** In the view's own order. */
  columns: Record<string, ColumnNote>;
}

/**
 * describeQueryViews spreads a note over the live column's name and type, so a field called name
 * or type here would overwrite them.
 */
export interface ColumnNote {
  /** "boolean" is 1 or 0, "date" YYYY-MM-DD, "timestamp" an instant in UTC, "number" whole or fractional. */
  kind: 'text' | 'integer' | 'real' | 'number' | 'boolean' | 'date' | 'timestamp' | 'json' | 'url';
  meaning: string;
  /**
   * Stays out of the note when the column's author gives no meaning for null.
   */
  nullMeans?: string;
  /** It can carry text from outside: pages, search data, AI answers, commits, customers, remote errors. */
  untrusted?: true;
}

/**
 * Without "as const" the value would widen to boolean, which the field's type, true alone, does
 * not accept.
 */
export const UNTRUSTED = { untrusted: true } as const;

/**
 * The type of extra leaves out kind and meaning, so the spread cannot replace them. A column given
 * no extra has no untrusted key and counts as the workspace's own text.
 */
export function col(
  kind: ColumnNote['kind'],
  meaning: string,
  extra: Pick<ColumnNote, 'nullMeans' | 'untrusted'> = {},
): ColumnNote {
  return { kind, meaning, ...extra };
}

const alternatives = new Intl.ListFormat('en-AU', { type: 'disjunction' });

/** The values that a column takes. */
export function oneOf(values: readonly string[], lead = ''): string {
  // With "tag" and "day" and no lead this gives: "tag" or "day". The full stop is added here, so a
  // lead needs its own space at the end and callers add no stop.
  return `${lead}${alternatives.format(values.map((value) => `"${value}"`))}.`;
}

/**
 * The notes from here on are single objects that several views can share: a change of wording
 * shows in each view that uses one.
 */
export const SITE_UID = col('text', "The site's id, which never changes.");
export const SITE_SLUG = col('text', "The site's slug, the short name that tools take.");
/**
 * For views that keep a row after its site is gone, as a LEFT JOIN on sites does.
 */
export const SITE_SLUG_LEFT = col('text', "The site's slug.", {
  nullMeans: 'The row names a site that has since been removed.',
});
export const SITE_NAME = col('text', "The site's display name.");
export const SITE_NAME_LEFT = col('text', "The site's display name.", {
  nullMeans: 'The row names a site that has since been removed.',
});
export const DOMAIN = col('text', 'The site\'s bare domain, such as "hillsideplumbing.com.au".');
export const GSC_PROPERTY = col(
  'text',
  'The site\'s current Search Console property: "sc-domain:" and a domain, or a URL prefix.',
  { nullMeans: 'No Search Console property is linked yet.' },
);
export const GSC_FILTER_SCOPE = col(
  'text',
  'The Search Console filter scope: "unfiltered", or the name of a filter, such as "country:aus".',
);
export const FINDING_ID = col('text', 'The finding\'s id: "fnd_" and a time-ordered id.');
export const FINDING_SEVERITY = col('text', '"high", "medium", "low" or "info".');
/**
 * The mark also works by name: whatever column name a view gives this note joins
 * UNTRUSTED_COLUMNS, and a result column of that name is then marked whichever view it comes from.
 */
export const FINDING_TITLE = col(
  'text',
  'Short title of the finding, made from fetched pages and search data.',
  UNTRUSTED,
);
export const FINDING_DETAIL = col(
  'text',
  "The finding's detail; it can quote fetched page text or search data.",
  UNTRUSTED,
);
export const FINDING_EVIDENCE = col(
  'json',
  'The evidence behind the finding; it can hold fetched page text.',
  UNTRUSTED,
);
export const DETECTED_AT = col('timestamp', 'When the finding was last detected.');
export const WO_ID = col('text', 'The Work Order\'s id: "wo_" and a time-ordered id.');
export const PAGE_INDEX = col('integer', "The page's place in the Work Order's target list, counted from 0.");
export const PAGE_URL_ABS = col(
  'url',
  "The page's absolute URL: a target path joined to the site's URL.",
  UNTRUSTED,
);
