/*
 * Shows the saved hypothesis of a release with the time it was recorded, or an invitation to write
 * one. Whether it can be added or edited follows from isEditable, but removing depends only on
 * there being one. Both buttons just report to the parent, which opens the form or asks for
 * confirmation.
 */
import type { SiteExperiment } from '#shared/history/site-experiments.ts';
import { formatTimestamp } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { isEditable } from './experiment-rules.ts';
import styles from './site-experiments.module.css';

interface HypothesisProps {
  item: SiteExperiment;
  /**
   * Holds back both buttons while keeping them in view, unlike canEdit, which takes the edit
   * button away.
   */
  disabled: boolean;
  onEdit(): void;
  onRemove(): void;
}

/** What the owner expected of the release, or the invitation to write it down. */
export function Hypothesis({ item, disabled, onEdit, onRemove }: HypothesisProps) {
  const { hypothesis, retrospective, recordedAt } = item;
  // Depends on the first checkpoint's state, so a release that had a hypothesis may no longer be
  // editable. Its text then stays readable and can still be removed.
  const canEdit = isEditable(item);
  // With nothing written and no way to write, the block would be empty, so it is left out.
  if (hypothesis === null && !canEdit) return null;
  return (
    <div className={styles.hypothesis}>
      {hypothesis === null ? (
        <p className="muted">Record what you expect, then compare the results as new data arrives.</p>
      ) : (
        <>
          <p className={styles.expected}>{hypothesis}</p>
          <p className="small muted">
            {retrospective ? 'Recorded after release' : 'Recorded'} · {formatTimestamp(recordedAt)}
          </p>
          <p className="small muted">Each comparison appears in the Inbox when the data is complete.</p>
        </>
      )}
      <div>
        {canEdit && (
          <Button size="small" disabled={disabled} onClick={onEdit}>
            {hypothesis === null ? 'Add hypothesis' : 'Edit hypothesis'}
          </Button>
        )}
        {hypothesis !== null && (
          <Button size="small" look="quiet" disabled={disabled} onClick={onRemove}>
            Remove
          </Button>
        )}
      </div>
    </div>
  );
}
