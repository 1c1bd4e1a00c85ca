import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { CallAnswer } from '../../../../bridge/use-call.ts';

export type SavedBranding = CallAnswer<BridgeResult<'reports.getBranding'>>;

/** The identity that the site's reports carry: null unless it is known for certain. */
export function savedBrand(siteUid: string, { data, error }: SavedBranding) {
  return data?.siteUid === siteUid && !data.needsRepair && !error ? data.branding : null;
}
