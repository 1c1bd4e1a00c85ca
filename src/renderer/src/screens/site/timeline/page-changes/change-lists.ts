import type { PageChange } from '#shared/history/page-changes.ts';
import type { ChangedPage } from '../releases/release-draft.ts';

/** What of a page can differ between two checks, in the words of the window */
export const FIELD_LABELS: Readonly<Record<PageChange['fields'][number], string>> = {
  title: 'Title',
  heading: 'Heading',
  canonical: 'Canonical',
  text: 'Visible text',
  links: 'Internal links',
};

/** "day" is the one that was asked for, and of that only what no release accounts for. */
export type ChangeFilter = 'day' | 'all' | 'unlogged' | PageChange['fields'][number];

export function filterChanges(
  changes: readonly PageChange[],
  filter: ChangeFilter,
  day: string | null,
): PageChange[] {
  return changes.filter((change) => {
    if (filter === 'all') return true;
    if (filter === 'unlogged') return !change.release;
    return filter === 'day' ? change.day === day && !change.release : change.fields.includes(filter);
  });
}

/** The same page can change again, and its address can stand for several pages. */
export function identity({ url, variant, observedAt }: PageChange): string {
  return JSON.stringify([url, variant ?? null, observedAt]);
}

/** What tells an address with hidden parameters from the others of its page */
export function variantLabel({ variant }: Pick<PageChange, 'variant'>): string {
  return variant ? `Variant ${variant}` : 'URL variant';
}

/** The page that a release of the change is about. */
export function releasedPage({ path, day, queryOmitted = false, newPage }: PageChange): ChangedPage {
  return newPage === undefined ? { path, day, queryOmitted } : { path: newPage, day, queryOmitted: false };
}

/** A release names its pages in one line, parted by commas. */
export function canSeedRelease(path: string): boolean {
  return /^\/(?!\/)[^,\s]*$/.test(path);
}
