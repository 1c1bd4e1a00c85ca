import { Eraser } from 'lucide-react';
import { useState } from 'react';
import type { SpendEstimate } from '#bridge/calls/spend-estimates-calls.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { spendRequestLabel } from '#shared/spend-request-label.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { BridgeError } from '../../../bridge/bridge-error.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { plural, UNKNOWN } from '../../../components/format/figures.ts';
import { formatMicros } from '../../../components/format/money.ts';
import { useSectionFocus } from '../../../components/keyboard/use-section-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { Table } from '../../../components/pieces/table.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import { estimateReason, spendClearBlockedReason, spendClearWording } from './spend-estimates-text.ts';
import styles from './spend-group.module.css';

/** Paid requests that got no answer. They count against the caps until it is known what they cost. */
export function SpendEstimatesCard() {
  const charges = useCall('spend.estimates', {}, { invalidateDomains: ['spend', 'runs'] });
  const sites = usePortfolio().data?.rows;
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const clearing = useAct('Could not clear the possible charge.');
  const [clearedId, setClearedId] = useState<number | null>(null);
  const sectionFocus = useSectionFocus();
  const { estimates = [], totalMicros = 0 } = charges.data ?? {};

  function siteName({ siteUid }: SpendEstimate): string {
    if (siteUid === null) return 'not tied to a site';
    if (!sites) return UNKNOWN;
    return sites.find(({ site_uid }) => site_uid === siteUid)?.name ?? 'a removed site';
  }

  async function clear(estimate: SpendEstimate) {
    const isMeant = await confirm({
      ...spendClearWording(estimate, siteName(estimate)),
      confirmLabel: 'Stop counting it',
      cancelLabel: 'Keep counting it',
    });
    if (!isMeant) return;
    const isCleared = await clearing.run(async () => {
      setClearedId(estimate.ledgerId);
      notices.tell(await stopCounting(estimate));
    });
    if (!isCleared) charges.reload();
  }

  return (
    <Section
      level={3}
      title="Possible charges counted as estimates"
      data-focus={inboxFocus.spend}
      {...sectionFocus}
      actions={
        charges.data && (
          <p className="num muted">
            {estimates.length === 0 ? (
              'None.'
            ) : (
              <>
                {plural(estimates.length, 'request')},{' '}
                <span className="strong">{formatMicros(totalMicros)}</span> counted against the caps.
              </>
            )}
          </p>
        )
      }
    >
      <UnreadableNotices items={[{ what: 'the possible charges', query: charges }]} />
      <p className={`muted prose ${styles.intro}`}>
        A paid request whose answer never came back may or may not have been charged, so its estimate counts
        against the spend caps until it is settled or you clear it.
      </p>
      <Table
        label="Possible charges"
        density="tall"
        rows={estimates}
        rowKey={({ ledgerId }) => String(ledgerId)}
        instead={emptyListText(
          charges,
          'The possible charges could not be read.',
          'Loading the possible charges…',
          'Every paid request has a known charge.',
        )}
        columns={[
          {
            id: 'request',
            heading: 'Request',
            least: 164,
            cell: (estimate) => (
              <>
                <b className="strong">{spendRequestLabel(estimate)}</b>
                <p className="small muted">
                  {estimate.siteUid === null ? 'Not tied to a site' : siteName(estimate)} ·{' '}
                  <span className={styles.record}>spend record {estimate.ledgerId}</span>
                </p>
              </>
            ),
          },
          { id: 'sent', heading: 'Sent', width: 120, cell: ({ at }) => formatTimestamp(at) },
          {
            id: 'estimate',
            heading: 'Estimate',
            figure: true,
            width: 100,
            cell: ({ estimatedMicros }) => <span className="strong">{formatMicros(estimatedMicros)}</span>,
          },
          { id: 'reason', heading: 'Why it is an estimate', cell: (estimate) => <Reason {...estimate} /> },
          {
            id: 'actions',
            heading: <span className="unseen">Actions</span>,
            figure: true,
            width: 100,
            cell: (estimate) => (
              <ClearButton
                estimate={estimate}
                isClearing={clearing.isBusy && clearedId === estimate.ledgerId}
                disabled={clearing.isBusy && 'A charge is being cleared.'}
                onClear={clear}
              />
            ),
          },
        ]}
      />
      {dialog}
    </Section>
  );
}

function Reason(estimate: SpendEstimate) {
  const blocked = spendClearBlockedReason(estimate);
  return (
    <>
      {blocked ? (
        <StatusBadge tone="data" label="May still settle by itself" />
      ) : (
        <StatusBadge tone="warn" label="Will not settle by itself" />
      )}
      <p className="small muted">{estimateReason(estimate.note)}</p>
      {blocked && <p className="small muted">{blocked}</p>}
    </>
  );
}

interface ClearButtonProps {
  estimate: SpendEstimate;
  isClearing: boolean;
  disabled: string | false;
  onClear: (estimate: SpendEstimate) => void;
}

function ClearButton({ estimate, isClearing, disabled, onClear }: ClearButtonProps) {
  if (spendClearBlockedReason(estimate)) return <p className="small muted">Cannot clear yet</p>;
  const amount = formatMicros(estimate.estimatedMicros);
  const what = `${spendRequestLabel(estimate)}, spend record ${estimate.ledgerId}`;
  return (
    <Button
      size="small"
      icon={Eraser}
      aria-label={`Clear the possible charge of ${amount} for ${what}`}
      disabled={disabled}
      onClick={() => onClear(estimate)}
    >
      {isClearing ? 'Clearing…' : 'Clear'}
    </Button>
  );
}

/** Answers what came of it. */
async function stopCounting({ ledgerId }: SpendEstimate): Promise<string> {
  try {
    const { cleared, clearedMicros } = await invoke('spend.clearEstimate', { ledgerId });
    return cleared
      ? `${formatMicros(clearedMicros)} no longer counts against the spend caps.`
      : 'Nothing to clear: it is no longer an estimate (it was settled or cleared meanwhile).';
  } catch (error) {
    if (!(error instanceof BridgeError) || error.code !== 'conflict') throw error;
    throw new Error(`Not cleared. ${inWords(error)}`);
  }
}
