export const GROUP_HEADINGS = {
  'Quick access': 'Quick access',
  Sites: 'Tracked Sites',
  Lenses: 'Site Lenses',
  Navigation: 'Navigation',
  Verbs: 'Run a check',
  Actions: 'Actions',
} as const;

export type PaletteGroup = keyof typeof GROUP_HEADINGS;

/** One entry of the command palette. */
export interface PaletteCommand {
  /** Also decides on its icon. */
  id: string;
  label: string;
  group: PaletteGroup;
  /** At the right: a site, a shortcut, a count. */
  hint?: string;
  /** Further words that it is found by */
  keywords?: string;
  costBadge?: string;
  /** "paid" when absent */
  costTone?: 'free' | 'paid';
  /** Shows only once something is typed. */
  searchOnly?: boolean;
  run: () => void;
}

export interface PaletteSection {
  group: PaletteGroup;
  entries: PaletteCommand[];
}

const GROUP_ORDER: readonly PaletteGroup[] = [
  'Quick access',
  'Sites',
  'Lenses',
  'Navigation',
  'Verbs',
  'Actions',
];
/** Who searches mostly looks for a site. */
const SEARCH_ORDER: readonly PaletteGroup[] = ['Sites', ...GROUP_ORDER.filter((group) => group !== 'Sites')];

/** What there is to choose from, group by group. */
export function paletteSections(commands: readonly PaletteCommand[], query: string): PaletteSection[] {
  const groups = Map.groupBy(
    commands.filter((command) => paletteMatches(command, query)),
    ({ group }) => group,
  );
  const order = query.trim() ? SEARCH_ORDER : GROUP_ORDER;
  return order.flatMap((group) => {
    const entries = groups.get(group);
    return entries ? { group, entries } : [];
  });
}

export function firstEntries(sections: readonly PaletteSection[], count: number): PaletteSection[] {
  let left = count;
  return sections.flatMap(({ group, entries }) => {
    const first = entries.slice(0, left);
    left -= first.length;
    return first.length > 0 ? { group, entries: first } : [];
  });
}

/** Whether every word occurs somewhere in what the command is known by, its heading included. */
export function paletteMatches(command: PaletteCommand, query: string): boolean {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return !command.searchOnly;
  const { label, group, hint, costBadge, keywords } = command;
  const text = [label, group, GROUP_HEADINGS[group], hint, costBadge, keywords].join(' ').toLowerCase();
  return words.every((word) => text.includes(word));
}
