import { pageMeant } from '#shared/page-address.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';

/** The pages of a release, as they were typed. */
export function parseReleasePages(text: string): string[] {
  return text
    .split(',')
    .map((page) => page.trim())
    .filter(Boolean);
}

/** The same pages as the service will understand them, once it is known where the site is. */
export function pagesMeant(site: { url: string } | undefined, typed: readonly string[]): string[] {
  return typed.map((page) => (site && pageMeant(site, page)) ?? page);
}

/** A release that names pages freezes them, and one of the whole site nothing, until the owner has chosen. */
export function releaseFreezeOn(pages: readonly string[], choice: boolean | null): boolean {
  return choice ?? releaseNamesPages(pages);
}
