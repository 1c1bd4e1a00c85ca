import styles from './mark.module.css';

interface MarkProps {
  /** The priority of an Inbox entry, or the health of a site */
  shape: 'high' | 'medium' | 'info' | 'ok' | 'attention' | 'stopped' | 'unknown';
}

/** A small sign in the margin, told by its shape first. It has no name: the word stands beside it, or is unseen. */
export function Mark({ shape }: MarkProps) {
  return <span className={styles.mark} data-shape={shape} />;
}
