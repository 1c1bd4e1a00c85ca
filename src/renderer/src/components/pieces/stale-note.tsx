import { Clock } from 'lucide-react';
import { formatAge } from '../format/dates.ts';
import { useMinute } from '../format/use-minute.ts';
import styles from './state.module.css';

/** Marks figures that stay on the screen although they could not be read again since. */
export function StaleNote({ since }: { since: Date }) {
  useMinute();
  return (
    <span className={styles.age}>
      <Clock />
      From {formatAge(since)}
    </span>
  );
}
