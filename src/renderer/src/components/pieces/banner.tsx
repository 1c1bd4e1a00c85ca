import type { ReactNode } from 'react';
import styles from './banner.module.css';
import { type StatusTone, toneIcon } from './status-badge.tsx';

interface BannerProps {
  tone: StatusTone;
  children: ReactNode;
  /** What can be done about it: "Undo", "Try again". */
  actions?: ReactNode;
}

/** How an action went, or what stands in the way of one. A failure is read out at once. */
export function Banner({ tone, children, actions }: BannerProps) {
  const Icon = toneIcon(tone);
  return (
    <div className={styles.banner} data-tone={tone} role={tone === 'fail' ? 'alert' : 'status'}>
      <Icon />
      <div className={styles.text}>{children}</div>
      {actions}
    </div>
  );
}
