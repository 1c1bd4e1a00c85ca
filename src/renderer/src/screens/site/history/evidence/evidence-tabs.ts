/*
 * Sets the evidence tabs and their order, each with a hint that condenses one period's signals
 * into a few words for its button. HistoryEvidence maps over the array, calls every hint with the
 * selected period's signals and picks its panel by the same keys.
 */
import { Bot, CalendarClock, HeartPulse, ListOrdered, type LucideIcon, Search } from 'lucide-react';
import type { HistorySignals } from '#shared/history/history-signals.ts';
import { sumOf } from '#shared/sum.ts';
import { plural } from '../../../../components/format/figures.ts';

export type EvidenceTab = 'search' | 'ai' | 'ranking' | 'health' | 'activity';

interface TabRule {
  key: EvidenceTab;
  title: string;
  icon: LucideIcon;
  /** How much there is of it in the selected period */
  hint(signals: HistorySignals): string;
}

export const EVIDENCE_TABS: readonly TabRule[] = [
  { key: 'search', title: 'Search', icon: Search, hint: () => 'Click changes' },
  {
    key: 'ai',
    title: 'AI answers',
    icon: Bot,
    // Adds up samples, not rows: two rows with 3 and 4 samples count as 7.
    hint: ({ ai }) =>
      plural(
        sumOf(ai, ({ samples }) => samples),
        'sample',
      ),
  },
  {
    key: 'ranking',
    title: 'Rankings',
    icon: ListOrdered,
    hint: ({ rankings }) =>
      plural(
        sumOf(rankings, ({ checks }) => checks),
        'check',
      ),
  },
  {
    key: 'health',
    title: 'Site health',
    icon: HeartPulse,
    // Counts reading objects that are not null, so a reading whose own value is false or 0 still
    // counts.
    hint: ({ health }) =>
      plural(Object.values(health).filter((reading) => reading !== null).length, 'reading'),
  },
  {
    key: 'activity',
    title: 'Activity',
    icon: CalendarClock,
    // A truncated list holds fewer events than there were, so its length is only a lower bound.
    hint: ({ events, truncated }) => `${truncated ? 'At least ' : ''}${plural(events.length, 'event')}`,
  },
];
