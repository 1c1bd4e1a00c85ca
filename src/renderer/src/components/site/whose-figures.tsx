import { type WhoseSearches, type WhoseVisits, whoseFigures } from '#shared/search/whose-figures.ts';
import styles from './whose-figures.module.css';

/** Stands by totals that aren't the site's own, and says whose they are. */
export function WhoseFigures(figures: WhoseSearches & WhoseVisits) {
  const sentences = whoseFigures(figures);
  if (sentences.length === 0) return null;
  return (
    <p role="note" className={`${styles.whose} small caution`}>
      {sentences.join(' ')}
    </p>
  );
}
