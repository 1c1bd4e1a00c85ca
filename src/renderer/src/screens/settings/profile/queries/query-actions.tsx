import { Pause, Play, Trash2 } from 'lucide-react';
import type { TrackedQuery } from '#bridge/calls/places-calls.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import { KIND_LABEL, locationLabel } from './query-labels.ts';
import styles from './tracked-queries-editor.module.css';

/** Pauses a search for a while, or takes it off the list. */
export function QueryActions({ query, confirm }: { query: TrackedQuery; confirm: Confirm }) {
  const { id, active, queryText, kind } = query;
  const notices = useNotices();
  const change = useAct('Could not change the query.');
  const removal = useAct('Could not remove the query.');
  const pausing = active ? 'Pause' : 'Resume';
  const name = `${queryText} (${[KIND_LABEL[kind], locationLabel(query)].filter(Boolean).join(', ')})`;

  async function remove() {
    const isMeant = await confirm({
      title: `Delete the tracked query “${queryText}”?`,
      body: `“${queryText}” (${KIND_LABEL[kind]}) is taken off this site’s list and is no longer checked. To keep it but stop checking it for now, pause it instead.`,
      confirmLabel: 'Delete query',
    });
    if (!isMeant) return;
    await removal.run(async () => {
      await invoke('trackedQueries.delete', { id });
      notices.tell(`Removed "${queryText}" (${KIND_LABEL[kind]}).`);
    });
  }
  return (
    <div className={styles.actions}>
      <Button
        size="small"
        look="quiet"
        icon={active ? Pause : Play}
        aria-label={`${pausing} ${name}`}
        onClick={() => change.run(() => invoke('trackedQueries.update', { id, active: !active }))}
      >
        {pausing}
      </Button>
      <Button size="small" look="quiet" icon={Trash2} aria-label={`Remove ${name}`} onClick={remove}>
        Remove
      </Button>
    </div>
  );
}
