/*
 * Shows one published report with its address, state and warnings, and takes it down once that is
 * confirmed. The question comes before the act, so the button does not count as busy while the
 * dialog is open. The row keeps no state of its own about the outcome and shows what LiveLinks
 * passes to it.
 */
import type { ReportPublication } from '#shared/daemon-registry/report-publication.ts';
import { useNotices } from '../../../../../acts/notices.ts';
import { useAct } from '../../../../../acts/use-act.ts';
import { invoke } from '../../../../../bridge/invoke.ts';
import { formatTimestamp } from '../../../../../components/format/dates.ts';
import { nullText } from '../../../../../components/format/figures.ts';
import { Button } from '../../../../../components/pieces/button.tsx';
import { useConfirm } from '../../../../../components/pieces/use-confirm.tsx';

/** A published report, and the way to take it down. */
export function PublicationRow({ publication }: { publication: ReportPublication }) {
  const { reportId, reportTitle, targetName, url, state, publishedAt, warnings } = publication;
  const notices = useNotices();
  // The key carries the report's id, so that rows of different reports do not share one.
  const act = useAct('Unpublish did not work. Try again.', { on: `unpublish ${reportId}` });
  const { confirm, dialog } = useConfirm();

  async function unpublish() {
    const isSure = await confirm({
      title: 'Take this report link down?',
      body: (
        <p>
          {url ? (
            <>
              <span className="mono">{url}</span> is removed from {targetName}
            </>
          ) : (
            'The published copy is removed from the publish target'
          )}
          , so anyone with the link can no longer open the report. The exported report stays on this computer.
        </p>
      ),
      confirmLabel: 'Unpublish',
    });
    if (!isSure) return;
    await act.run(async () => {
      // This publication is the one the call answers with, and it hides the prop of the same name,
      // which still holds the state from before.
      const { publication, detail } = await invoke('reports.unpublish', { reportId });
      // The call can return normally without the report being wholly down, as with
      // "unpublish_incomplete". Throwing the detail makes the act fail, so it is not told as a
      // success.
      if (publication.state !== 'unpublished') throw new Error(detail);
      notices.tell(detail);
    });
  }
  return (
    <li>
      <div>
        <p className="mono">{nullText(url)}</p>
        <p className="muted small">
          {reportTitle || 'Report'} · {targetName} · published {formatTimestamp(publishedAt)}
          {state === 'unpublish_incomplete' && ' · not fully taken down'}
        </p>
        {warnings.map((warning) => (
          <p key={warning} className="muted small">
            {warning}
          </p>
        ))}
      </div>
      <Button size="small" disabled={act.isBusy} onClick={unpublish}>
        {act.isBusy ? 'Taking down…' : 'Unpublish'}
      </Button>
      {dialog}
    </li>
  );
}
