import { type ReactNode, useId } from 'react';
import styles from './progress.module.css';

interface ProgressProps {
  /** What is under way, in words: "Search Console backfill, month 9 of 16" */
  label: ReactNode;
  /** Null while there is nothing to count yet. */
  done: number | null;
  total: number | null;
}

export function Progress({ label, done, total }: ProgressProps) {
  const id = useId();
  const counted = done !== null && total ? { value: done, max: total } : {};
  return (
    <div className={styles.progress}>
      <label htmlFor={id}>{label}</label>
      <progress id={id} {...counted} />
    </div>
  );
}
