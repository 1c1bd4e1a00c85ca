import styles from './key-cap.module.css';

/** One key, or keys pressed together. */
export function KeyCap({ children }: { children: string }) {
  return <kbd className={styles.key}>{children}</kbd>;
}
