import { useState } from 'react';
import type { CompactionResult } from '#bridge/calls/backup-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatKib } from '../../../components/backup/format-kib.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { Term, TermList } from '../../../components/pieces/term-list.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import styles from './data-group.module.css';

/** Clears away what nothing needs any more. */
export function TidyCard() {
  const [tidied, setTidied] = useState<CompactionResult | null>(null);
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const tidying = useAct('Tidying storage failed.', { on: 'storage' });

  async function tidy() {
    const isMeant = await confirm({
      title: 'Compact storage?',
      body: `${PRODUCT_NAME} deletes older copies of the workspace (keeping the current one and the one before it), tidies the database files, and deletes stored evidence files that nothing refers to any more.`,
      irreversible:
        'Deleted copies and evidence files can only be brought back from a backup made before now.',
      confirmLabel: 'Compact storage',
      typed: { phrase: 'compact' },
    });
    if (!isMeant) return;
    await tidying.run(async () => {
      const result = await invoke('maintenance.compact', { retainPreviousGenerations: 1, vacuum: true });
      setTidied(result);
      const { prunedGenerations, reclaimedBlobCount, reclaimedBlobBytes } = result;
      notices.tell(
        `Storage tidied: removed ${prunedGenerations.length} old database copies and ${reclaimedBlobCount} unused evidence files (${formatKib(reclaimedBlobBytes)} KiB).`,
      );
    });
  }

  return (
    <Section
      level={3}
      title="Tidy storage"
      actions={
        <Button disabled={tidying.isBusy} onClick={tidy}>
          {tidying.isBusy ? 'Tidying…' : 'Tidy storage (US$0)'}
        </Button>
      }
    >
      <p className="muted prose">
        Removes old copies of the database (keeping the current one and the one before it), shrinks the
        database's working files, and deletes saved evidence that nothing refers to any more.
      </p>
      {tidied ? (
        <Tidied {...tidied} />
      ) : (
        <p className={styles.result}>Storage not tidied in this session yet.</p>
      )}
      {dialog}
    </Section>
  );
}

function Tidied(result: CompactionResult) {
  return (
    <div className={styles.result}>
      <TermList>
        <Term name="Tidied:">{formatTimestamp(result.compactedAt)}</Term>
        <Term name="Old database copies removed:">{result.prunedGenerations.length}</Term>
        <Term name="Unused evidence files removed:">
          {result.reclaimedBlobCount} ({formatKib(result.reclaimedBlobBytes)} KiB)
        </Term>
        <Term name="Databases shrunk:">{result.walCheckpointedDbs.join(', ') || 'none'}</Term>
        <Term name="Removals recorded:">{result.tombstonesRecorded}</Term>
      </TermList>
    </div>
  );
}
