import { scopeLabel } from '#shared/history/history-metrics.ts';
import { propertyPageLabel } from '../../../../components/format/pages.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { CopyButton } from '../../../../components/pieces/copy-button.tsx';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { Locked } from '../../locked.tsx';
import type { WorkOrderDraft } from '../../work-orders/work-order-draft.ts';
import { AveragePosition, FactorRows } from '../autopsy/factor-rows.tsx';
import { leadSignal } from '../autopsy/lead-signal.ts';
import { type Compared, type DeclinedPage, freezeLabel, updateService } from '../report-words.ts';
import { investigationDraft } from './investigation-draft.ts';
import { investigationHandoff } from './investigation-handoff.ts';
import styles from './next-check.module.css';
import { siteAdvice } from './site-advice.ts';

interface NextCheckProps {
  report: Compared;
  /** None for the whole site */
  page: DeclinedPage | undefined;
  onDraft: ((draft: WorkOrderDraft) => void) | null;
}

/** What to look at next, and who does it: an agent, or whoever takes the Work Order. */
export function NextCheck({ report, page, onDraft }: NextCheckProps) {
  const hasEstimates = [report, ...report.pages].some(({ autopsy }) => autopsy);
  const draft = page && investigationDraft(report, page);
  return (
    <section aria-label="Next check" className={styles.check}>
      <div>
        <h2 className="head">
          {page?.freeze.active ? <Locked>{freezeLabel(page.freeze.until)}</Locked> : 'Next check'}
          {page && ` · ${propertyPageLabel(page.key, report.property)}`}
        </h2>
        <p>{page ? page.next : siteAdvice(report)}</p>
        {page && !page.autopsy && hasEstimates && <p>Page estimates unavailable. {updateService}</p>}
        {page?.autopsy?.state === 'decline' && (
          <Disclosure
            summary={`Page estimates · ${scopeLabel(report.pageCoverage.filterScope)} · ${leadSignal(page.autopsy)}`}
          >
            <FactorRows autopsy={page.autopsy} />
            <AveragePosition previous={page.previous} current={page.current} />
          </Disclosure>
        )}
      </div>
      <div className={styles.ways}>
        <CopyButton
          label="Copy for Codex or Claude"
          copied="Copied for your agent"
          outcomeMs={2700}
          tip="Copy a read-only Drumel MCP prompt for Codex or Claude"
          text={() => investigationHandoff(report, page)}
        />
        {draft && onDraft && (
          <Button size="small" onClick={() => onDraft(draft)}>
            Draft work order
          </Button>
        )}
      </div>
    </section>
  );
}
