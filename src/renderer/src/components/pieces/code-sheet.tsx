import type { ComponentProps } from 'react';
import styles from './code-sheet.module.css';

interface CodeSheetProps extends ComponentProps<'pre'> {
  /** Shows the beginning, and scrolls to the rest. */
  scrolls?: boolean;
}

/** Text for a file or a terminal, as it would stand there. */
export function CodeSheet({ scrolls, ...props }: CodeSheetProps) {
  // The arrow keys scroll it.
  return <pre className={styles.sheet} {...(scrolls && { tabIndex: 0, 'data-scrolls': '' })} {...props} />;
}
