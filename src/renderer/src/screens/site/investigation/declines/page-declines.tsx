/*
 * Lists the pages that lost clicks as toggle buttons, each with its old and new clicks, the change
 * and a bar. The choice belongs to the parent: a press hands over the page's key, and the chosen
 * page comes back as a prop to mark its row. The coverage note is shown above the list, and the
 * same completeness check words the empty state.
 */
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { propertyPageLabel } from '../../../../components/format/pages.ts';
import { Section } from '../../../../components/pieces/section.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { Locked } from '../../locked.tsx';
import rowChoice from '../../row-choice.module.css';
import { type Compared, complete, type DeclinedPage, signed } from '../report-words.ts';
import { CoverageNote } from './coverage-note.tsx';
import styles from './declines.module.css';

interface PageDeclinesProps {
  report: Compared;
  /** The chosen one */
  page: DeclinedPage | undefined;
  /** The id of what a choice changes */
  controls: string;
  /**
   * Gets the key of the pressed page, also when that page is already chosen.
   */
  onChoose(url: string): void;
}

/** The pages that lost clicks, the largest loss first. */
export function PageDeclines({ report, page, controls, onChoose }: PageDeclinesProps) {
  const { pages, property, pageCoverage, days } = report;
  // The largest loss fills the bar: changes of -40 and -10 give 100% and 25%. Starting at 1 keeps
  // the divisor above 0.
  const most = pages.reduce((size, { clicksChange }) => Math.max(size, Math.abs(clicksChange)), 1);
  // An empty list proves that no page lost clicks only if both periods were fully reported, so the
  // message depends on that.
  return (
    <Section title="Pages losing clicks" aria-label="Page declines">
      <CoverageNote coverage={pageCoverage} days={days} />
      {pages.length === 0 && (
        <p className={styles.none}>
          {complete(pageCoverage, days)
            ? 'No reported pages lost clicks across both periods.'
            : 'A full comparison needs complete page reports for both periods.'}
        </p>
      )}
      <div className={styles.pages}>
        {pages.map(({ key, freeze, previous, current, clicksChange }) => (
          <button
            key={key}
            type="button"
            className={rowChoice.row}
            aria-pressed={key === page?.key}
            aria-controls={controls}
            data-offline-ok=""
            data-focus={inboxFocus.page(key)}
            {...tip(key)}
            onClick={() => onChoose(key)}
          >
            <span className="clip">{propertyPageLabel(key, property)}</span>
            {freeze.active && <Locked>Frozen</Locked>}
            <span className="muted">
              {formatInt(previous.clicks)} → {formatInt(current.clicks)}
            </span>
            <b className="down">{signed(clicksChange)}</b>
            <span className={styles.loss} aria-hidden="true">
              <i style={{ width: `${(Math.abs(clicksChange) / most) * 100}%` }} />
            </span>
          </button>
        ))}
      </div>
    </Section>
  );
}
