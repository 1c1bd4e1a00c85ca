/*
 * Shows a release that still lacks its go-live day, with a way to the verification trail and a
 * button for its freeze. No search figures appear, only the request to confirm the day.
 */
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { useWorkspace } from '../../workspace.ts';
import { FreezeButton } from './freeze-button.tsx';
import styles from './release-list.module.css';

/** A merged change of which nobody has said yet when it went live: there is nothing to compare. */
export function AwaitingReleaseCard({ release }: { release: ReleaseCard }) {
  const { keep, onSelectLens } = useWorkspace();
  // Notes the release's first issue in the workspace, then switches to the work orders lens, so
  // the order to show is already kept when that lens opens.
  function openTrail() {
    // A release without issues stores an empty string, which also replaces an order kept from an
    // earlier visit.
    keep({ verificationOrder: release.issues[0] ?? '' });
    onSelectLens('work_orders');
  }
  return (
    <article className={styles.release} data-focus={inboxFocus.release(release.id)}>
      <header>
        <h3>{release.label}</h3>
        <StatusBadge tone="warn" label="Awaiting deployment" />
      </header>
      <p className={styles.evidence}>
        Confirm the day this change went live before comparing search results.
        {release.frozen && ' The affected pages are frozen.'}
      </p>
      <footer>
        <Button size="small" onClick={openTrail}>
          Open verification trail
        </Button>
        <FreezeButton release={release} />
      </footer>
    </article>
  );
}
