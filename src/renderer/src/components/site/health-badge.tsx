import { Check, CircleDashed, type LucideIcon, OctagonX, TriangleAlert } from 'lucide-react';
import type { SiteHealthState } from '#shared/inbox/inbox-vocabulary.ts';
import { SITE_HEALTH_LABELS } from '#shared/inbox/site-health.ts';
import { StatusBadge, type StatusTone } from '../pieces/status-badge.tsx';

/** How a site does, or one of its checks */
export type CheckState = SiteHealthState | 'off';

const SIGNS: Readonly<Record<SiteHealthState, { tone: StatusTone; icon: LucideIcon }>> = {
  ok: { tone: 'pass', icon: Check },
  attention: { tone: 'warn', icon: TriangleAlert },
  stopped: { tone: 'fail', icon: OctagonX },
  unknown: { tone: 'neutral', icon: CircleDashed },
};

/** How a site does, in a word, with a shape of its own for each state. */
export function HealthBadge({ state }: { state: CheckState }) {
  const { icon: Icon } = signOf(state);
  return (
    <StatusBadge
      tone={healthTone(state)}
      icon="none"
      label={
        <>
          <Icon />
          <span>{healthLabel(state)}</span>
        </>
      }
    />
  );
}

export function healthTone(state: CheckState): StatusTone {
  return signOf(state).tone;
}

export function healthLabel(state: CheckState): string {
  return state === 'off' ? 'Off' : SITE_HEALTH_LABELS[state];
}

function signOf(state: CheckState) {
  return SIGNS[state === 'off' ? 'unknown' : state];
}
