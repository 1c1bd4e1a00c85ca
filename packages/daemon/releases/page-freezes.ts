/*
 * Narrows the releases once to those whose freeze holds today, with their pages read out, so that
 * each URL asked for later only has to be matched by its path.
 */
import { type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import { activeFreeze, freezeHolds } from '#shared/releases/active-freeze.ts';
import { releaseCoversPage } from '#shared/releases/route-freeze.ts';
import { remembered } from '#shared/remembered.ts';
import type { RouteFreeze } from '#shared/search/investigation.ts';

/** Looks up what the freezes that cover a page come to, for many pages in turn. */
export function pageFreezes(releases: readonly ReleaseRow[], today: string): (url: string) => RouteFreeze {
  const holding = releases
    .filter((release) => freezeHolds(release, today))
    .map((release) => ({ ...release, pages: releasePages(release) }));
  return remembered((url) => {
    // What doesn't parse as a URL is matched as it stands, so a bare path works too.
    const path = URL.parse(url)?.pathname ?? url;
    return activeFreeze(
      holding.filter(({ pages }) => releaseCoversPage(pages, path)),
      today,
    );
  });
}
