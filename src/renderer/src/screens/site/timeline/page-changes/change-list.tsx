/*
 * Lists page changes a few at a time and marks the one being compared. It has no page state: the
 * active change decides which page shows, and turning the page selects a change on the new one. So
 * the list and the comparison beside it can't drift apart.
 */
import type { PageChange } from '#shared/history/page-changes.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { propertyPageLabel } from '../../../../components/format/pages.ts';
import { Pager } from '../../../../components/pieces/pager.tsx';
import { FIELD_LABELS, identity, variantLabel } from './change-lists.ts';
import styles from './page-changes.module.css';

const PAGE_SIZE = 4;

interface ChangeListProps {
  rows: readonly PageChange[];
  /** The one that is compared. The list shows the page it is on. */
  active: PageChange;
  property: string | null;
  onSelect: (change: PageChange) => void;
}

export function ChangeList({ rows, active, property, onSelect }: ChangeListProps) {
  // Looked up by reference, so active has to be an object out of rows, not an equal copy. One that
  // isn't found gives -1, which ends up as the first page.
  const at = rows.indexOf(active);
  // Rounds down to the start of a page: at 6, 6 % 4 is 2, so the page starts at 4 and shows rows 4
  // to 7.
  const start = at - (at % PAGE_SIZE);
  return (
    <div>
      <ol className={styles.list}>
        {rows.slice(start, start + PAGE_SIZE).map((change) => (
          <li key={identity(change)}>
            <button type="button" aria-pressed={change === active} onClick={() => onSelect(change)}>
              <span className="small muted">
                {formatCalendarDate(change.day)}
                {change.release && ' · Logged'}
              </span>
              <bdi className="strong">{propertyPageLabel(change.url, property)}</bdi>
              {change.queryOmitted && (
                <span className="small muted">{variantLabel(change)} · Parameters hidden</span>
              )}
              <span className="small muted">
                {change.fields.map((field) => FIELD_LABELS[field]).join(' · ')}
              </span>
            </button>
          </li>
        ))}
      </ol>
      <Pager
        start={start}
        size={PAGE_SIZE}
        count={rows.length}
        things="page changes"
        onStart={(next) => onSelect(rows[next]!)}
      />
    </div>
  );
}
