/*
 * Offers the list of pages behind a grouped entry, folded until asked for. The open state belongs
 * to the parent, which is told of a click through onToggle.
 */
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { pagePath } from '../../../components/format/pages.ts';
import { LinkButton } from '../../../components/pieces/button.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import styles from './entry-row.module.css';

interface EntryPagesProps {
  entry: InboxEntry;
  tabIndex: number;
  isOpen: boolean;
  onToggle: () => void;
}

/** The pages that share one finding, for those who ask. */
export function EntryPages({ entry, tabIndex, isOpen, onToggle }: EntryPagesProps) {
  const { title, severity, group } = entry;
  // A single page needs no list, so nothing is drawn below two.
  if (!group || group.pageCount < 2) return null;
  // The count may exceed the pages that were sent: with 40 counted and 25 listed, the last line
  // says that 15 more are not listed. A page's severity is shown only where it differs from the
  // entry's own.
  const unlisted = group.pageCount - group.pages.length;
  return (
    <>
      <LinkButton aria-expanded={isOpen} data-opens="pages" tabIndex={tabIndex} onClick={onToggle}>
        {isOpen ? 'Hide the pages' : `Show all ${formatInt(group.pageCount)} pages`}
      </LinkButton>
      {isOpen && (
        <ul className={styles.pages} aria-label={`Pages: ${title}`}>
          {group.pages.map((page) => (
            <li key={page.url}>
              <span className="strong" {...tip(page.url)}>
                {pagePath(page.url)}
              </span>
              {page.severity !== severity && ` · ${page.severity}`}
              {page.note && <span> {page.note}</span>}
            </li>
          ))}
          {unlisted > 0 && <li>…and {formatInt(unlisted)} more not listed.</li>}
        </ul>
      )}
    </>
  );
}
