import { Lock } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './locked.module.css';

/** Says of a page that it must not change while a release is measured. */
export function Locked({ children }: { children: ReactNode }) {
  return (
    <span className={styles.locked}>
      <Lock />
      {children}
    </span>
  );
}
