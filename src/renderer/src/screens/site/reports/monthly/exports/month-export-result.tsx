/*
 * Shows the folder, the counts and the skipped sites that exportMonth took from the finished job.
 * The list can be shorter than the count, since entries without a usable name and detail are
 * dropped there: with 5 skipped and 3 listed, the last line points to summary.txt. A null count
 * leaves that line out.
 */
import { nullText } from '../../../../../components/format/figures.ts';
import { Section } from '../../../../../components/pieces/section.tsx';
import type { MonthExport } from '../report-desk.ts';
import styles from './exports.module.css';

/** What came of exporting a month for every client. */
export function MonthExportResult({ folder, exported, skipped, skippedSites }: MonthExport) {
  return (
    <Section level={3} aria-label="Monthly export result" title="Monthly export">
      <p className={`mono ${styles.whole}`}>{folder}</p>
      <p>
        {nullText(exported)} exported · {nullText(skipped)} skipped. Earlier exports are never replaced; each
        run writes a new folder.
      </p>
      {skippedSites.length > 0 && (
        <ul className={styles.skipped}>
          {skippedSites.map(({ name, detail }) => (
            <li key={`${name} ${detail}`}>
              <b>{name}</b>: {detail}
            </li>
          ))}
        </ul>
      )}
      {skipped !== null && skipped > skippedSites.length && (
        <p>The full list is in summary.txt in that folder.</p>
      )}
    </Section>
  );
}
