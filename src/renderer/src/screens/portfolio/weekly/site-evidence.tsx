/*
 * Sets the previous week beside the latest one in a table and lists the notes below it. Caption,
 * cells and notes come from the same functions that the Markdown report uses, so both give the
 * same words. A cell may hold text such as '5/7 days' in place of a total.
 */
import type { WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import styles from './site-decision.module.css';
import { amount, comparisonWithScope, evidence, WEEKLY_METRICS } from './weekly-words.ts';

/** Both weeks in figures, and what else is known of them. */
export function SiteEvidence({ site }: { site: WeeklySite }) {
  // Worked out before the markup because it can be empty, and then the list is left out
  // altogether.
  const notes = evidence(site);
  return (
    <div className={styles.evidence}>
      <table>
        <caption>{comparisonWithScope(site)}</caption>
        <thead>
          <tr>
            <th scope="col">Metric</th>
            <th scope="col">Previous</th>
            <th scope="col">Latest</th>
          </tr>
        </thead>
        <tbody>
          {WEEKLY_METRICS.map((metric) => (
            <tr key={metric.key}>
              <th scope="row">{metric.words}</th>
              <td>{amount(site, 'previous', metric)}</td>
              <td>{amount(site, 'current', metric)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      {notes.length > 0 && (
        <ul>
          {notes.map((note) => (
            <li key={note}>{note}</li>
          ))}
        </ul>
      )}
    </div>
  );
}
