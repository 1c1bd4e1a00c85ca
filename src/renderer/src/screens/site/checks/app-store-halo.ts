import type { BridgeResult } from '#bridge/bridge-types.ts';

/** How a site's app does in the App Store, and whether the site points to it */
export type AppStoreHalo = Omit<BridgeResult<'appStore.check'>, 'appStoreId'>;

/** A page that could not be read shows no banner either: that is one thing to look at, not a pass. */
export function haloIssueCount(halo: AppStoreHalo): number {
  const pointsToApp = halo.hasSmartAppBanner === true && halo.hasSoftwareApplicationJsonLd === true;
  return Math.max(halo.issues.length, pointsToApp ? 0 : 1);
}

export function haloSummary(halo: AppStoreHalo): string {
  const count = haloIssueCount(halo);
  return count === 0
    ? `App Store Halo (US$0): ${halo.appName ?? 'App'} verified with Smart App Banner & SoftwareApplication JSON-LD.`
    : `App Store Halo (US$0): ${count} issue(s) flagged.`;
}
