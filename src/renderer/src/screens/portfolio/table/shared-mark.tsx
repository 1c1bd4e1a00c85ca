import styles from './sites-table.module.css';

/** Under a figure that counts other sites too. What it opens says which. */
export function SharedMark() {
  return <span className={styles.shared}>shared</span>;
}
