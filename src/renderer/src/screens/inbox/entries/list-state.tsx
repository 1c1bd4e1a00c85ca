/*
 * Picks what stands in the Inbox when no entry is listed: a failed read, a loading skeleton, a
 * filter without matches, an invitation to add the first site, or the view's own empty text. The
 * cases are tried in that order and the first that holds wins, so a later one can rely on the
 * earlier ones being ruled out.
 */
import type { InboxView } from '#shared/inbox/inbox-vocabulary.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { Skeleton } from '../../../components/pieces/skeleton.tsx';
import styles from './entry-list.module.css';

interface ListStateProps {
  isRead: boolean;
  hasFailed: boolean;
  isFiltered: boolean;
  view: InboxView;
  /** There is no site yet. */
  isNew: boolean;
  onClearFilters: () => void;
  onAddSite: () => void;
  onConnectGoogle: () => void;
}

const EMPTY: Readonly<Record<InboxView, { title: string; text: string }>> = {
  open: {
    title: 'Nothing needs you right now',
    text: 'No verdicts, problems, waiting results or quick wins are open.',
  },
  snoozed: {
    title: 'Nothing is snoozed',
    text: 'Snoozed entries wait here until their time is up, or come back sooner if they get worse.',
  },
  dismissed: {
    title: 'Nothing is dismissed',
    text: 'Dismissed entries stay here until the condition clears, so a dismissal can always be undone.',
  },
};

/** Stands where no entry does. */
export function ListState(props: ListStateProps) {
  // An empty list counts as done only if it was read and neither a filter nor a missing site
  // explains it. The view plays no part.
  const isDone = props.isRead && !props.isFiltered && !props.isNew;
  return (
    <div className={styles.state} data-complete={isDone}>
      <WhatToSay {...props} />
    </div>
  );
}

/**
 * The three callbacks are left over after the named props and gather in `on`.
 */
function WhatToSay({ isRead, hasFailed, isFiltered, view, isNew, ...on }: ListStateProps) {
  // A failure matters here only while there is no data. With data at hand, a failed reload falls
  // through to the cases below.
  if (!isRead && hasFailed)
    return (
      <EmptyState title="The Inbox could not be read">
        Nothing is listed until the daemon answers, so this is not an empty Inbox. Retry above.
      </EmptyState>
    );
  if (!isRead)
    return (
      <>
        <p role="status" className="small muted">
          Loading the Inbox…
        </p>
        <div aria-hidden>
          <Skeleton lines={12} />
        </div>
      </>
    );
  // Stands before the case of the first site: with a filter set, the way out offered is to clear
  // it.
  if (isFiltered)
    return (
      <EmptyState
        title="No matching entries"
        action={
          <Button size="small" data-offline-ok="" onClick={on.onClearFilters}>
            Clear filters and show all
          </Button>
        }
      >
        Try a different site, keyword or filter.
      </EmptyState>
    );
  // The other two views keep their text from EMPTY even without a site.
  if (view === 'open' && isNew)
    return (
      <EmptyState
        title="Add your first site"
        action={
          <div className={styles.beginnings}>
            <Button look="primary" onClick={on.onAddSite}>
              Add Site
            </Button>
            <Button onClick={on.onConnectGoogle}>Connect Google</Button>
          </div>
        }
      >
        Add a site, connect Google, or import an existing portfolio to start collecting.
      </EmptyState>
    );
  return <EmptyState title={EMPTY[view].title}>{EMPTY[view].text}</EmptyState>;
}
