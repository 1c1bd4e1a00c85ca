import type { ReactNode } from 'react';
import { Stamp } from '../stamp.tsx';
import styles from './evidence.module.css';

interface PairProps {
  /** What was checked, and what came of it */
  children: ReactNode;
  earlier: ReactNode;
  latest: ReactNode;
  previousAt: string | null;
  currentAt: string | null;
  timeZone: string;
  isChanged: boolean;
  /** One of the two isn't known. */
  hasUnknown: boolean;
}

/** One check with its earlier and its latest reading. */
export function Pair({ children, earlier, latest, previousAt, currentAt, timeZone, ...is }: PairProps) {
  return (
    <li data-changed={is.isChanged || undefined}>
      <div className={styles.what}>{children}</div>
      <div className={styles.point}>
        <span className={styles.side}>Earlier </span>
        {previousAt === null ? (
          <span className="muted">No comparison</span>
        ) : (
          <>
            <b>{earlier}</b>
            <Stamp at={previousAt} timeZone={timeZone} />
          </>
        )}
      </div>
      <span className={styles.line} data-unknown={is.hasUnknown || undefined} aria-hidden="true" />
      <div className={styles.point}>
        <span className={styles.side}>Latest </span>
        <b>{latest}</b>
        {currentAt !== null && <Stamp at={currentAt} timeZone={timeZone} />}
      </div>
    </li>
  );
}
