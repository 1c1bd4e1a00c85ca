import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useOpenTarget } from '../../../navigation/open-target.ts';

/** Where the site's figures come from, by the setting that links each. */
export type SourceSetting = 'gsc_property' | 'ga4_property_id';

/** Opens the setting of a source; null where nothing can be opened. */
export function useOpenSourceSetting(siteUid: string): ((setting: SourceSetting) => void) | null {
  const openTarget = useOpenTarget();
  if (!openTarget) return null;
  return (setting) =>
    openTarget({ view: 'settings', group: 'profile', siteUid, focus: inboxFocus.setting(setting) });
}
