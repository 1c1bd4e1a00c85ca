import type { ReactNode } from 'react';
import styles from './figure.module.css';

interface FigureProps {
  children: ReactNode;
  /** A complete total is ruled off twice, as in a closed book. While something is missing the rule is dashed. */
  complete: boolean;
  /** "second" for figures beside the one that matters most. */
  rank?: 'second';
}

/** The one or two figures that answer the screen's question. */
export function Figure({ children, complete, rank }: FigureProps) {
  return (
    <span className={styles.figure} data-complete={complete} data-rank={rank}>
      {children}
    </span>
  );
}
