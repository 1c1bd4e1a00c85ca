import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import styles from './banner.module.css';
import { type StatusTone, toneIcon } from './status-badge.tsx';

interface BannerProps extends ComponentProps<'div'> {
  tone: StatusTone;
  /** The tone's own when absent */
  icon?: LucideIcon;
  /** What can be done about it: "Undo", "Try again". */
  actions?: ReactNode;
}

/** How an action went, or what stands in the way of one. A failure is read out at once. */
export function Banner({
  tone,
  icon: Icon = toneIcon(tone),
  actions,
  className,
  children,
  ...props
}: BannerProps) {
  return (
    <div
      className={`${styles.banner} ${className ?? ''}`}
      data-tone={tone}
      role={tone === 'fail' ? 'alert' : 'status'}
      {...props}
    >
      <Icon />
      <div className={styles.text}>{children}</div>
      {actions}
    </div>
  );
}
