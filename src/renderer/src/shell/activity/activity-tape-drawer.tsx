/*
 * Shows the logged activity in a modal drawer, with a filter for writes and reads. Opening it
 * enables the call; the answer is filtered here and handed row by row to `ActivityRow`. The filter
 * and the unfolded row are state of this component, which returns null while closed but keeps both
 * as long as its parent leaves it mounted.
 */
import { RefreshCw, Terminal, X } from 'lucide-react';
import { useId, useRef, useState } from 'react';
import { useCall } from '../../bridge/use-call.ts';
import { shortcutLabel } from '../../components/format/shortcut-label.ts';
import { useFocusTrap } from '../../components/keyboard/use-focus-trap.ts';
import { Answer } from '../../components/pieces/answer.tsx';
import { IconButton } from '../../components/pieces/button.tsx';
import { Choice } from '../../components/pieces/choice.tsx';
import { KeyCap } from '../../components/pieces/key-cap.tsx';
import { EmptyState } from '../../components/pieces/section-state.tsx';
import { ACTIVITY_BUTTON_ID } from '../top-bar/top-bar.tsx';
import { isWriteAction } from './activity-event.ts';
import { ActivityRow } from './activity-row.tsx';
import styles from './activity-tape-drawer.module.css';

interface ActivityTapeDrawerProps {
  open: boolean;
  onClose: () => void;
}

const FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'writes', label: 'Writes' },
  { value: 'reads', label: 'Reads' },
] as const;

/** What agents and the owner had the service do, latest first. Always mounted: it opens again as it was left. */
export function ActivityTapeDrawer({ open, onClose }: ActivityTapeDrawerProps) {
  const [filter, setFilter] = useState<(typeof FILTERS)[number]['value']>('all');
  // The id of the single unfolded row, or null. Unfolding another row therefore folds the first.
  const [unfolded, setUnfolded] = useState<string | null>(null);
  const panel = useRef<HTMLDivElement>(null);
  const titleId = useId();
  // Enabled only while the drawer is open. The limit applies before the filter, so "Writes" shows
  // the writes among the 150 events asked for, not 150 writes.
  const tape = useCall(
    'activity.list',
    { limit: 150 },
    { enabled: open, invalidateDomains: ['activity', 'runs', 'spend', 'work_orders', 'policy'] },
  );
  // Has to stand above the early return, since React needs the same hooks in the same order on
  // every render. `open` is passed so that the trap knows when it applies.
  useFocusTrap(panel, open, {
    onEscape: onClose,
    // Looked up when it is needed, because the button belongs to the top bar and no ref to it
    // reaches this component.
    fallbackFocus: () => document.getElementById(ACTIVITY_BUTTON_ID),
  });
  if (!open) return null;

  // A press closes the drawer only when it lands on the veil itself; one inside the panel bubbles
  // up with another target. Listening for the press and not the click means that selecting payload
  // text and letting go over the veil does not close it.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for the mouse only; the keyboard has Escape.
    <div
      className={styles.veil}
      onMouseDown={({ target, currentTarget }) => target === currentTarget && onClose()}
    >
      <div ref={panel} className={styles.drawer} role="dialog" aria-modal="true" aria-labelledby={titleId}>
        <div className={styles.head}>
          <Terminal />
          <h2 id={titleId} className="head">
            Agent Activity Tape
          </h2>
          <IconButton icon={RefreshCw} size="small" label="Refresh activity tape" onClick={tape.reload} />
          <IconButton icon={X} size="small" label="Close activity tape" onClick={onClose} />
        </div>
        <div className={styles.filter}>
          <Choice
            label="Filter agent activity events"
            options={FILTERS}
            value={filter}
            onChange={setFilter}
          />
          <KeyCap>{shortcutLabel('J')}</KeyCap>
        </div>
        <div className={styles.body}>
          <Answer
            query={tape}
            unread="The activity tape could not be read"
            loading={<p className="muted">Loading live agent activity tape…</p>}
          >
            {({ events }) => {
              // For "reads" the right-hand comparison is false, which keeps the events that are
              // not writes. `inbox.dismiss` is a write, so it gives true === false and drops out;
              // under "writes" it gives true === true and stays.
              const shown = events.filter(
                (event) => filter === 'all' || isWriteAction(event) === (filter === 'writes'),
              );
              // Reached both when nothing was logged and when the filter leaves nothing over.
              if (shown.length === 0) {
                return (
                  <EmptyState title="No matching activity">
                    MCP tool calls, read-only queries and refused owner actions stream here in real time.
                  </EmptyState>
                );
              }
              return (
                <ol>
                  {shown.map((event) => {
                    // Made a string once, because it is compared with `unfolded`, which holds
                    // strings; a raw number would never equal it.
                    const id = String(event.id);
                    return (
                      <ActivityRow
                        key={id}
                        event={event}
                        isUnfolded={id === unfolded}
                        onToggle={() => setUnfolded(id === unfolded ? null : id)}
                      />
                    );
                  })}
                </ol>
              );
            }}
          </Answer>
        </div>
      </div>
    </div>
  );
}
