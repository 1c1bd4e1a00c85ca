import { releaseNamesPages } from '#shared/releases/route-freeze.ts';

/** The pages of a release, as they were typed. */
export function parseReleasePages(text: string): string[] {
  return text
    .split(',')
    .map((page) => page.trim())
    .filter(Boolean);
}

/** A release that names pages freezes them, and one of the whole site nothing, until the owner has chosen. */
export function releaseFreezeOn(pages: readonly string[], choice: boolean | null): boolean {
  return choice ?? releaseNamesPages(pages);
}
