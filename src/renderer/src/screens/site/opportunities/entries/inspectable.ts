/*
 * Wraps quick wins, cannibalisation pairs and findings as entries tagged with their kind, so that
 * the tables and the inspector can share one selection. Code that needs the fields of a record
 * narrows on the kind first.
 */
import type {
  CannibalisationPair,
  HealthFinding,
  QuickWin,
  SiteOpportunities,
} from '#bridge/records/site-opportunities.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';

/** Whatever the lens lists */
export type Inspectable =
  | { kind: 'quick_win'; item: QuickWin }
  | { kind: 'cannibalisation'; item: CannibalisationPair }
  | { kind: 'finding'; item: HealthFinding };

export type Lists = Pick<SiteOpportunities, 'quickWins' | 'cannibalisation' | 'findings'>;

/** In the order in which the tables show them. */
export function inspectableList({ quickWins, cannibalisation, findings }: Lists): Inspectable[] {
  return [
    ...quickWins.map((item) => ({ kind: 'quick_win', item }) as const),
    ...cannibalisation.map((item) => ({ kind: 'cannibalisation', item }) as const),
    ...findings.map((item) => ({ kind: 'finding', item }) as const),
  ];
}

export function inspectableKey({ kind, item }: Inspectable): string {
  // The kind is part of the key, so a quick win and a finding that both have the id 7 don't
  // collide.
  return `${kind} ${item.id}`;
}

/** Why its pages must not change yet; null when they may. */
export function opportunityHold(entry: Inspectable | undefined): string | null {
  if (!entry || entry.kind === 'finding') return null;
  const { frozen, frozenUntil } = entry.item;
  // A date goes before the bare flag, so an entry with frozenUntil counts as held even where
  // frozen is not set.
  if (frozenUntil) return `Held until ${formatDay(frozenUntil)}`;
  return frozen ? 'Freeze active' : null;
}
