/*
 * Sets an icon before its text in one styled span, with the icon passed as a component.
 */
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './icon-title.module.css';

export function IconTitle({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) {
  return (
    <span className={styles.title}>
      <Icon />
      {children}
    </span>
  );
}
