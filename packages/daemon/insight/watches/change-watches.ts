/*
 * Adds and removes the pages and searches watched for a site. Both exported functions go through
 * `change`, which looks up the site, brings the typed value into the form that is stored, lets a
 * callback work out the new watches, saves them and answers with what is then stored. A refusal is
 * thrown before the save, so the stored watches stay as they were.
 */
import { getSavedWatches, saveWatches } from '#engine/storage/workspace/saved-watches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { AppError } from '#shared/errors/app-error.ts';
import {
  MAX_SITE_WATCHES,
  type SavedWatch,
  type SavedWatches,
  type SiteWatches,
  type SiteWatchInput,
} from '#shared/history/site-watches.ts';
import { typedPath } from '#shared/page-address.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Stored } from '../../service-context.ts';
import { requireSite } from '../../sites/require-site.ts';
import { savedSiteWatches } from './saved-site-watches.ts';

/**
 * What tells one watch from another. The time it was added has no part in it.
 */
type Watched = Pick<SavedWatch, 'kind' | 'value'>;

/** Saves a watch, or leaves one that is there already. With `pin`, its page is the one that the Inbox reviews. */
export function saveWatch({ stores }: Stored, input: SiteWatchInput): SiteWatches {
  const { kind, pin = false } = input;
  if (pin && kind !== 'page') throw refused('Only a page can be pinned.', 'pin');
  return change({ stores }, input, ({ items, pinnedPath }, watched) => {
    // A watch that is there already passes even at the limit, so a page can still be pinned on a
    // full site. It also keeps the time it was first added.
    const isNew = !items.some(isSame(watched));
    if (isNew && items.length >= MAX_SITE_WATCHES) {
      throw refused(`This site has ${MAX_SITE_WATCHES} watches already. Remove one first.`, 'value');
    }
    const added = { ...watched, addedAt: isoUtcNow() };
    return {
      items: isNew ? [...items, added] : items,
      pinnedPath: pin ? watched.value : pinnedPath,
    };
  });
}

/**
 * The value is brought into its stored form first, so a page can be removed by its full address
 * too. Removing a watch that isn't there is no error. When the pinned page goes, its pin goes with
 * it.
 */
export function deleteWatch({ stores }: Stored, input: SiteWatchInput): SiteWatches {
  return change({ stores }, input, ({ items, pinnedPath }, watched) => ({
    items: items.filter((item) => !isSame(watched)(item)),
    pinnedPath: watched.kind === 'page' && watched.value === pinnedPath ? null : pinnedPath,
  }));
}

function change(
  { stores }: Stored,
  { siteUid, kind, value }: SiteWatchInput,
  apply: (watches: SavedWatches, watched: Watched) => SavedWatches,
): SiteWatches {
  const { gsc, workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const watched = { kind, value: watchedValue(site, kind, value) };
  // Reading, changing and writing happen without an `await` between them, so no other call in this
  // process can slip in and have its watch overwritten.
  saveWatches(workspace, siteUid, apply(getSavedWatches(workspace, siteUid), watched));
  return savedSiteWatches({ gsc, workspace }, site);
}

/** A search is kept to the letter, since Search Console tells "Plumber" from "plumber". */
function watchedValue(site: SiteRow, kind: Watched['kind'], value: string): string {
  if (kind === 'query') {
    if (value.trim() !== '') return value;
    throw refused('Type the search as Google reports it.', 'value');
  }
  // Null stands for an address that isn't on this site, such as one with another site's domain.
  const path = typedPath(site, value);
  if (path !== null) return path;
  throw refused(`That is no page of ${site.domain}. Type its path, such as /services/.`, 'value');
}

function isSame({ kind, value }: Watched): (other: Watched) => boolean {
  return (other) => other.kind === kind && other.value === value;
}

function refused(message: string, field: string): AppError {
  return new AppError('invalid_input', message, { field });
}
