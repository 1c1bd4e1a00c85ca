import { Check, CircleX, Info, type LucideIcon, Snowflake, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './status-badge.module.css';

/** The window's one vocabulary of states: good, caution, failure, no judgement, for information. */
export type StatusTone = 'pass' | 'warn' | 'fail' | 'neutral' | 'data';

interface StatusBadgeProps {
  tone: StatusTone;
  label: ReactNode;
  /** "freeze" shows a snowflake whatever the tone, for pages under a release freeze. */
  icon?: 'auto' | 'none' | 'freeze';
}

const ICONS: Partial<Record<StatusTone, LucideIcon>> = { pass: Check, warn: TriangleAlert, fail: CircleX };

/** A state in a word, with a shape that tells it without its colour. */
export function StatusBadge({ tone, label, icon = 'auto' }: StatusBadgeProps) {
  const Icon = icon === 'freeze' ? Snowflake : toneIcon(tone);
  return (
    <span className={styles.badge} data-tone={tone}>
      {icon !== 'none' && <Icon />}
      {label}
    </span>
  );
}

export function toneIcon(tone: StatusTone): LucideIcon {
  return ICONS[tone] ?? Info;
}
