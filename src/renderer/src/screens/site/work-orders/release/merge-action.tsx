import { GitMerge } from 'lucide-react';
import { type FormEvent, type ReactNode, useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import type { BranchMove } from '#shared/daemon-registry/outputs/work-orders.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import styles from './merge-action.module.css';

const COMMIT = /^[0-9a-f]{7,64}$/i;

const BRANCH_MOVES: Readonly<Record<BranchMove, string>> = {
  moved:
    'Here or where it was pushed, the branch stands at another commit than the one that was checked. Set it back to the checked one, or choose “Make ready again” to have the other checked.',
  gone: 'The branch is gone, so nobody can tell whether it was merged as it was checked.',
  unknown:
    'Nobody can tell now whether the branch is still as it was checked, nor all that it would bring along: the site’s repository or its “origin” can’t be read, or has changed.',
};

/** What speaks against a merge by hand, and what it would bring besides the checked work. */
function warningsOf({ branchMove, comesAlong, outdated }: BridgeResult<'workOrders.submission'>): ReactNode {
  if (!branchMove && !comesAlong && !outdated) return null;
  return (
    <>
      {outdated && <p>{outdated}</p>}
      {branchMove && <p>{BRANCH_MOVES[branchMove]}</p>}
      {comesAlong && (
        <p className={styles.along}>
          A merge by hand also brings these commits along, which were not part of the check. A release leaves
          them behind:{'\n'}
          {comesAlong.join('\n')}
        </p>
      )}
    </>
  );
}

interface MergeActionProps {
  order: WorkOrderItem;
  hasRepo: boolean;
  confirm: Confirm;
  onMerged: (id: string) => void;
}

/** Records that the change of an order was merged: as its pull request says, or by the commit that the owner names. */
export function MergeAction({ order, hasRepo, confirm, onMerged }: MergeActionProps) {
  const { id, title, status, pr_url: prUrl, commit_sha: submitted } = order;
  const freezes = releaseNamesPages(order.target_urls);
  const canLookUp = hasRepo && prUrl !== null;
  const [entersCommit, setEntersCommit] = useState(false);
  const [typed, setTyped] = useState('');
  const act = useAct('Failed to mark Work Order merged.', { on: id });
  const notices = useNotices();
  const withBranch = { id, withBranch: true };
  const branch = useCall('workOrders.submission', withBranch, { enabled: hasRepo && status === 'pr_open' });
  const warnings = branch.data && warningsOf(branch.data);

  const needsCommit = entersCommit || (!canLookUp && (hasRepo || prUrl !== null || submitted !== null));
  const commit = typed.trim();
  const isValid = needsCommit ? COMMIT.test(commit) : commit === '';

  function switchWay() {
    setTyped('');
    setEntersCommit(!entersCommit);
  }
  async function merge(event: FormEvent) {
    event.preventDefault();
    if (!isValid) return;
    // It may have moved while the order was open.
    let warningsNow: ReactNode;
    const isRead = await act.run(async () => {
      const now = await invoke('workOrders.submission', withBranch);
      branch.show(now);
      warningsNow = warningsOf(now);
    });
    if (!isRead) return;
    const isSure = await confirm({
      tone: 'caution',
      title: `Mark “${title}” merged?`,
      body: (
        <>
          {warningsNow && <div className={`strong ${styles.asked}`}>{warningsNow}</div>}
          {status !== 'pr_open' && (
            <p className="strong">This work is still being checked. The check stops once it is merged.</p>
          )}
          <p>
            {commit ? (
              <>
                Record merged commit <span className="mono">{commit}</span>.
              </>
            ) : prUrl ? (
              'Drumel will check the linked PR for its merged commit.'
            ) : (
              'Record the merge without a commit.'
            )}{' '}
            {freezes
              ? 'Drumel logs a release dated today and freezes its routes if there’s no linked release.'
              : 'Drumel logs a release dated today if there’s no linked release. It stands for the whole site, so it freezes no routes.'}{' '}
            When the change goes live, confirm the deployment date in Verification trail.
          </p>
        </>
      ),
      confirmLabel: 'Mark merged',
    });
    if (!isSure) return;
    await act.run(async () => {
      await invoke('workOrders.markMerged', {
        id,
        ...(commit && { commitSha: commit }),
        ...(prUrl && { prUrl }),
      });
      notices.tell(`Marked “${title}” merged. Confirm the live date in Verification trail after deployment.`);
      onMerged(id);
    });
  }

  return (
    <form className={styles.merge} aria-label="Merge" onSubmit={merge}>
      {warnings && <Banner tone="warn">{warnings}</Banner>}
      {needsCommit && (
        <TextField
          label="Merged commit SHA"
          hint="Use the commit on the target branch after the merge."
          placeholder="7–64 hexadecimal characters"
          mono
          autoComplete="off"
          spellCheck={false}
          autoFocus={entersCommit}
          disabled={act.isBusy}
          value={typed}
          onChange={setTyped}
        />
      )}
      <div>
        <Button type="submit" look="primary" icon={GitMerge} disabled={act.isBusy || !isValid}>
          {canLookUp && !entersCommit ? 'Check PR merge' : 'Mark merged'}
        </Button>
        {canLookUp && (
          <Button look="quiet" aria-expanded={entersCommit} disabled={act.isBusy} onClick={switchWay}>
            {entersCommit ? 'Use PR lookup' : 'Enter merge SHA'}
          </Button>
        )}
      </div>
    </form>
  );
}
