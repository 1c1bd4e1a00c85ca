import type { LegacyImportExistingSite, LegacyImportNewSite } from '#bridge/calls/legacy-import-calls.ts';

export type SiteGroup = LegacyImportNewSite['group'];
/** The groups that the owner picked, by the sites' short names */
export type GroupPicks = Readonly<Record<string, SiteGroup>>;

/** Prospects come in through their own screen. */
export const PICKABLE_GROUPS: readonly SiteGroup[] = ['local_client', 'own_agency', 'own_app', 'custom'];

/** Where a new site's group comes from. */
export function groupSourceText(
  { groupFrom }: Pick<LegacyImportNewSite, 'groupFrom'>,
  dryRun: boolean,
): string {
  switch (groupFrom) {
    case 'chosen':
      return 'Picked by you.';
    case 'old_portfolio':
      return 'Named in the old portfolio.';
    case 'guessed':
      return 'Guessed from its old settings (an App Store id means an app of yours; a Business Profile or Maps searches mean a local client).';
    case 'none':
      return dryRun
        ? 'The old portfolio gives it no group, so it is added as Custom unless you pick another.'
        : 'The old portfolio gave it no group, so it was added as Custom.';
  }
}

export function matchSentence({ matchedBy, domain, slug }: LegacyImportExistingSite): string {
  return matchedBy === 'domain'
    ? `Same domain (${domain}).`
    : `Same short name (${slug}) but a different domain: check it is the same business.`;
}
