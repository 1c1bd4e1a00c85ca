/*
 * Maps a week's state to a tone, an icon and a word in a status badge. The word comes from the
 * shared list of states, so the badge and the copied report agree.
 */
import { Clock, type LucideIcon, Minus, TrendingUp, TriangleAlert } from 'lucide-react';
import type { WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import { StatusBadge, type StatusTone } from '../../../components/pieces/status-badge.tsx';
import { WEEKLY_STATES } from './weekly-words.ts';

type WeeklyState = WeeklySite['state'];

/**
 * The Record type demands an entry for each state. Steady and waiting share a tone, so only icon
 * and word tell them apart.
 */
const SIGNS: Readonly<Record<WeeklyState, { tone: StatusTone; icon: LucideIcon }>> = {
  attention: { tone: 'warn', icon: TriangleAlert },
  improved: { tone: 'pass', icon: TrendingUp },
  steady: { tone: 'neutral', icon: Minus },
  waiting: { tone: 'neutral', icon: Clock },
};

/** What a site's week comes down to. */
export function StateSign({ state }: { state: WeeklyState }) {
  const { tone, icon: Icon } = SIGNS[state];
  return (
    <StatusBadge
      tone={tone}
      icon="none"
      label={
        <>
          <Icon />
          {WEEKLY_STATES[state]}
        </>
      }
    />
  );
}
