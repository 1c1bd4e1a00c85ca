import type { BridgeInput } from '#bridge/bridge-types.ts';
import { NotBuilt } from '../not-built.tsx';
import { type SettingsGroupId, settingsGroupInfo } from './groups.ts';

type ThemeMode = BridgeInput<'settings.setTheme'>['theme'];

interface SettingsScreenProps {
  /** The site whose settings a group about one site shows */
  activeSiteUid: string | null;
  group: SettingsGroupId;
  onSelectSite: (siteUid: string) => void;
  onSelectGroup: (group: SettingsGroupId) => void;
  themeMode: ThemeMode;
  onChangeTheme: (mode: ThemeMode) => void;
  onOpenSetup: () => void;
}

export function SettingsScreen({ group }: SettingsScreenProps) {
  return <NotBuilt title="Settings" what={settingsGroupInfo(group).title} />;
}
