/*
 * Offers the ranked sites both as a list of buttons and as a select field, with the two in the
 * markup together. Neither keeps a selection of its own: they show the current row they are given
 * and report a choice through onPick. In the list, the arrow keys, Home and End move the focus and
 * pick the site in one go.
 */
import { Bookmark, ChevronRight } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { SiteAvatar } from '../../../components/site/site-avatar.tsx';
import { signed } from './comparison.tsx';
import type { ReviewRow } from './review-page.tsx';
import styles from './site-picker.module.css';

interface SitePickerProps {
  /** In the order of their rank */
  rows: readonly ReviewRow[];
  /**
   * Undefined while it is still open which site comes first and none is picked.
   */
  current: ReviewRow | undefined;
  onPick: (siteUid: string) => void;
}

/** The sites under review: a list, or one field where that has no room. */
export function SitePicker({ rows, current, onPick }: SitePickerProps) {
  function moveWithArrows(event: KeyboardEvent<HTMLUListElement>) {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    // Relies on one button per row, in the order of the rows; a second button in an item would
    // shift the indexes used below.
    const buttons = [...event.currentTarget.querySelectorAll('button')];
    const at = buttons.indexOf(document.activeElement as HTMLButtonElement);
    // Other keys give undefined and keep their usual effect. From the first button ArrowUp gives
    // -1, for which there is no row.
    const to = { ArrowUp: at - 1, ArrowDown: at + 1, Home: 0, End: rows.length - 1 }[event.key];
    if (to === undefined) return;
    // Comes before the check for a row, so that an arrow key at either end of the list doesn't
    // scroll the page.
    event.preventDefault();
    const row = rows[to];
    if (!row) return;
    buttons[to]?.focus();
    onPick(row.site.site_uid);
  }
  const isCurrent = ({ site }: ReviewRow) => site.site_uid === current?.site.site_uid;
  // A site that isn't pinned leaves false as its third part, which filter removes before the parts
  // are joined.
  const options = rows.map(({ site, status, path }) => ({
    value: site.site_uid,
    label: [site.name, status, path !== null && 'Watching'].filter(Boolean).join(' · '),
  }));
  // Without a current row the field's value is empty, and the disabled option with that same value
  // gives it something to show.
  return (
    <>
      <ul className={styles.list} aria-label="Sites in this review" onKeyDown={moveWithArrows}>
        {rows.map((row) => (
          <li key={row.site.site_uid}>
            <button type="button" aria-pressed={isCurrent(row)} onClick={() => onPick(row.site.site_uid)}>
              <SiteAvatar siteUid={row.site.site_uid} name={row.site.name} />
              <span>
                <span className="clip">{row.site.name}</span>
                <span className="small muted clip">
                  {row.status}
                  {row.review?.week && ` · ${weekWords(row.review.week.clicksChange)} in 7 days`}
                </span>
              </span>
              {row.path !== null && <Bookmark role="img" aria-label="Watching" />}
              {isCurrent(row) && <ChevronRight />}
            </button>
          </li>
        ))}
      </ul>
      <div className={styles.field}>
        <SelectField
          label="Site to review"
          options={current ? options : [{ value: '', label: 'Checking sites…', disabled: true }, ...options]}
          value={current?.site.site_uid ?? ''}
          onChange={onPick}
        />
      </div>
    </>
  );
}

/**
 * The list adds "in 7 days", so 0 reads "Steady in 7 days" and a loss of nine "−9 in 7 days".
 */
function weekWords(change: number): string {
  return change === 0 ? 'Steady' : signed(change);
}
