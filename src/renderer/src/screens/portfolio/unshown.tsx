/*
 * Picks what stands where the sites would be, from the readiness handed in by the parent. Two of
 * the states share the loading skeleton, and a failed read gets words instead. The parent owns the
 * filter; this code only calls back to have the health part of it cleared.
 */
import { FolderPlus } from 'lucide-react';
import { Button } from '../../components/pieces/button.tsx';
import { EmptyState } from '../../components/pieces/section-state.tsx';
import { Skeleton } from '../../components/pieces/skeleton.tsx';
import styles from './portfolio-screen.module.css';
import type { Readiness } from './portfolio-words.ts';

interface UnshownProps {
  readiness: Readiness;
  isFiltered: boolean;
  onClearHealth: () => void;
}

/** Stands in place of the sites when none can be shown, and says why. */
export function Unshown({ readiness, isFiltered, onClearHealth }: UnshownProps) {
  // There is no default branch: a new readiness needs a case of its own here, or nothing is drawn
  // for it.
  switch (readiness) {
    case 'unread':
      return <EmptyState title="The site list could not be read. Refresh the portfolio to retry." />;
    case 'loading':
    case 'waiting for health':
      return (
        <>
          <p className="muted">Loading portfolio…</p>
          <Skeleton lines={8} />
        </>
      );
    case 'without health':
      return (
        <Button data-offline-ok="" onClick={onClearHealth}>
          Clear health filter
        </Button>
      );
    case 'ready':
      // Ready but without sites has two causes: filters that leave none over, or a portfolio that
      // has none yet. Only the second gets the introduction.
      return isFiltered ? (
        <h2 className="head">No sites match these filters</h2>
      ) : (
        <div className={styles.first}>
          <FolderPlus />
          <h2 className="head">Track your first site</h2>
          <p className="muted">
            Select <b className="strong">Add Site</b> to track a domain, or import an existing portfolio in
            Settings.
          </p>
        </div>
      );
  }
}
