/*
 * Chooses the icon of a palette command from its group, id and label. Three groups have a way of
 * their own: quick ways go by a word in their id, sites and lenses have one fixed icon each. The
 * rest go through an ordered list of patterns, so rewording an id or a label can change its icon.
 */
import {
  CalendarDays,
  ChartLine,
  ClipboardCheck,
  Compass,
  FileDiff,
  Globe,
  Inbox,
  type LucideIcon,
  Palette,
  Play,
  ScanSearch,
  Settings,
  ShieldCheck,
  Sparkles,
  Sun,
  Table2,
  Terminal,
} from 'lucide-react';
import type { ReactNode } from 'react';
import type { PaletteCommand } from './palette-command.ts';

/** The icon of a quick way, by the first word of the section it leads to */
const WORKFLOW_ICONS: Readonly<Record<string, LucideIcon>> = {
  impact: ChartLine,
  weekly: CalendarDays,
  page: FileDiff,
  competitor: ScanSearch,
  verification: ShieldCheck,
  citation: Sparkles,
  agency: Palette,
};

/** The first rule whose words stand in the id or the label of a command */
const RULES: readonly { id?: RegExp; label?: RegExp; icon: LucideIcon }[] = [
  { id: /theme/, label: /theme/, icon: Sun },
  { id: /activity/, label: /activity tape/, icon: Terminal },
  { id: /settings/, label: /settings/, icon: Settings },
  { id: /inbox/, label: /inbox/, icon: Inbox },
  { id: /portfolio/, label: /portfolio/, icon: Table2 },
  { id: /prospect/, label: /prospect|maps|grid/, icon: Compass },
  { id: /work/, label: /work order/, icon: ClipboardCheck },
  { id: /canary/, label: /verify|seal/, icon: ShieldCheck },
  { id: /\bai\b/, label: /visibility|aio/, icon: Sparkles },
];

export function commandIcon(command: PaletteCommand): ReactNode {
  const Icon = iconOf(command);
  // "verb-canary" gets the shield in the pass tone, while a quick way to verification has the same
  // shield without it.
  const isCheck = Icon === ShieldCheck && command.group !== 'Quick access';
  return <Icon data-tone={isCheck ? 'pass' : undefined} />;
}

function iconOf({ id, label, group }: PaletteCommand): LucideIcon {
  // The second part of the id decides: one that reads "x-weekly-y" gives "weekly" and so the
  // calendar. An unknown word, or an id without a hyphen, falls back to FileDiff.
  if (group === 'Quick access') return WORKFLOW_ICONS[id.split('-')[1] ?? ''] ?? FileDiff;
  if (group === 'Sites') return Globe;
  if (group === 'Lenses') return Table2;
  // The patterns are in lower case, hence the conversion.
  const [idText, labelText] = [id.toLowerCase(), label.toLowerCase()];
  // Order matters: an id with both "settings" and "inbox" in it gets the settings icon.
  // "verb-collect-pending" matches no rule and ends with Play.
  return RULES.find((rule) => rule.id?.test(idText) || rule.label?.test(labelText))?.icon ?? Play;
}
