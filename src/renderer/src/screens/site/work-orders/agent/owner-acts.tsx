/*
 * Gives the owner two acts on an order, each with its own text field and its own useAct, so that
 * one being busy doesn't disable the other. Both wait for the call over the bridge before they
 * empty the field and tell of success, so a call that throws leaves the typed text for another
 * try. The order itself isn't changed here: the form for the pull request goes away once the props
 * bring a `pr_url`.
 */
import { GitPullRequest, X } from 'lucide-react';
import { useState } from 'react';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import styles from './work-order-agent-panel.module.css';

interface OwnerActsProps {
  workOrder: WorkOrderItem;
  confirm: Confirm;
}

/** Records a pull request for an order, or cancels it. */
export function OwnerActs({ workOrder, confirm }: OwnerActsProps) {
  const { id, title } = workOrder;
  const [prUrl, setPrUrl] = useState('');
  const [reason, setReason] = useState('');
  const attaching = useAct('Could not record the pull request.', { on: id });
  const cancelling = useAct('Could not cancel the Work Order.', { on: id });
  const notices = useNotices();

  const attach = () =>
    attaching.run(async () => {
      await invoke('workOrders.attachPr', { id, prUrl: prUrl.trim() });
      setPrUrl('');
      notices.tell('Pull request recorded.');
    });
  // The question is asked outside `cancelling.run`, so the act doesn't count as busy while the
  // owner decides. Answering no leaves the typed reason in place.
  async function cancel() {
    const isSure = await confirm({
      title: `Cancel the Work Order “${title}”?`,
      body: 'No agent can claim or submit work for it any more, and a verification build still waiting to run is cancelled with it.',
      irreversible: 'A cancelled Work Order cannot be reopened; create a new one to do the work later.',
      confirmLabel: 'Cancel Work Order',
      cancelLabel: 'Keep it',
    });
    if (!isSure) return;
    await cancelling.run(async () => {
      const why = reason.trim();
      // A blank reason is left out of the call, not sent as an empty one: “  ” sends just the id,
      // “ duplicate ” sends `duplicate`.
      const { cancelledJobId } = await invoke('workOrders.cancel', { id, ...(why && { reason: why }) });
      setReason('');
      notices.tell(cancelledJobId ? 'Cancelled, along with its queued verification.' : 'Cancelled.');
    });
  }

  return (
    <div className={styles.acts}>
      {!workOrder.pr_url && (
        <form
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load a page in place of
            // the app.
            event.preventDefault();
            // Tests the same trimmed text that `attach` sends, so a blank one doesn't reach the
            // bridge even if the form is submitted without the button.
            if (prUrl.trim()) void attach();
          }}
        >
          <TextField
            label="Pull request URL"
            layout="bare"
            placeholder="https://github.com/owner/website/pull/1"
            mono
            value={prUrl}
            onChange={setPrUrl}
          />
          <Button
            type="submit"
            size="small"
            icon={GitPullRequest}
            disabled={attaching.isBusy || prUrl.trim() === ''}
          >
            Attach PR
          </Button>
        </form>
      )}
      <div>
        <TextField
          label="Reason for cancelling"
          layout="bare"
          placeholder="Reason (optional)"
          value={reason}
          onChange={setReason}
        />
        <Button size="small" icon={X} disabled={cancelling.isBusy} onClick={cancel}>
          Cancel Work Order
        </Button>
      </div>
    </div>
  );
}
