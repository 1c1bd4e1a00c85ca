import { Trash2 } from 'lucide-react';
import type { OwnerRecordDeleteResult, OwnerRecordKind } from '#shared/daemon-registry/owner-deletes.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import { confirmRequest, OWNER_RECORDS } from './owner-record-words.tsx';

interface OwnerRecordDeleteButtonProps {
  kind: OwnerRecordKind;
  siteUid: string;
  id: string;
  accessibleName: string;
  confirm: Confirm;
  onDeleted: (result: OwnerRecordDeleteResult) => void;
}

/** Deletes one of the owner's own records, once the owner has seen what rests on it. */
export function OwnerRecordDeleteButton({
  kind,
  siteUid,
  id,
  accessibleName,
  confirm,
  onDeleted,
}: OwnerRecordDeleteButtonProps) {
  const { call, noun } = OWNER_RECORDS[kind];
  const deletion = useAct(`Could not delete the ${noun}.`);

  async function remove() {
    await deletion.run(async () => {
      const found = await invoke(call, { siteUid, id, dryRun: true });
      if (!(await confirm(confirmRequest(kind, found)))) return;
      onDeleted(await invoke(call, { siteUid, id, dryRun: false }));
    });
  }
  return (
    <Button
      size="small"
      look="quiet"
      icon={Trash2}
      aria-label={accessibleName}
      disabled={deletion.isBusy && 'It is being deleted.'}
      onClick={remove}
    >
      Delete
    </Button>
  );
}
