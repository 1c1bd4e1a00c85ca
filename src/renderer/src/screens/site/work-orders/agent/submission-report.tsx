import { Check, CircleMinus, CircleX, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import type { WorkOrderSubmissionSummary } from '#shared/daemon-registry/work-order-submission.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { CopyButton } from '../../../../components/pieces/copy-button.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { claimFlagLabel } from '../order-words.ts';
import { buildOutcomeBadge, ciTrace, localTrace, shortCommit } from './agent-words.ts';
import styles from './submission-report.module.css';

/** So many fit into a small window. */
const MOST_FILES_IN_TIP = 10;

/** What is quoted may hold quotes itself, even a single one: “The “Deluxe” wash: $45”, “12” pizza: $20”. */
const QUOTED = /(?<=“)((?:[^“”]*“[^“”]*”)*[^“]*)(?=”)/;

interface SubmissionReportProps {
  submission: WorkOrderSubmissionSummary;
  order: WorkOrderItem;
  /** What can be done about what was found */
  children?: ReactNode;
}

/**
 * The agent's word to the left, with a dashed rule; what was checked to the right, with a solid one. Without code, the
 * agent's text is the work itself, and has the whole width below.
 */
export function SubmissionReport({ submission, order, children }: SubmissionReportProps) {
  const { baseCommit, headCommit, changedFiles, outOfScope, summary, build } = submission;
  const { label, tone } = buildOutcomeBadge(build);
  const isText = headCommit === null;
  const words = summary && (
    <p>
      Agent's summary (its own words): {isText && <CopyButton label="Copy text" text={() => summary} />}
      <q>{summary}</q>
    </p>
  );
  return (
    <>
      {outOfScope.length > 0 && (
        <Banner tone="fail">
          <div className={styles.outside}>Outside the Work Order: {outOfScope.join(', ')}</div>
        </Banner>
      )}
      <div className={styles.report}>
        <div className={styles.said}>
          <p>
            Submission: {submission.status} by <span className="mono">{submission.actor}</span> ·{' '}
            <span className="mono">
              {shortCommit(baseCommit)}..{shortCommit(headCommit)}
            </span>{' '}
            · <span {...tip(filesInTip(changedFiles))}>{changedFiles.length} file(s) changed</span>
          </p>
          {!isText && words}
        </div>
        <div className={styles.proof}>
          <Proof tone={tone}>
            Build: {label}
            {build?.notCheckedReason && ` — ${build.notCheckedReason}`}
          </Proof>
          {build?.ci && <p className="mono muted">{ciTrace(build.ci)}</p>}
          {build?.local && <p className="mono muted">{localTrace(build.local)}</p>}
          <Claims submission={submission} order={order} />
          {submission.needsInputReasons.map((reason) => (
            <Proof key={reason} tone="warn">
              <span className="muted">Needs input: {withSelectableQuotes(reason)}</span>
            </Proof>
          ))}
          {children}
        </div>
        {isText && words && <div className={`${styles.said} ${styles.text}`}>{words}</div>}
      </div>
    </>
  );
}

/** One press selects all of what is quoted, such as a fact key, or the words to save under it. */
function withSelectableQuotes(reason: string): ReactNode {
  return reason.split(QUOTED).map((part, index) =>
    index % 2 === 0 ? (
      part
    ) : (
      <span key={index} className={styles.quoted}>
        {part}
      </span>
    ),
  );
}

function filesInTip(paths: readonly string[]): string | undefined {
  const rest = paths.length - MOST_FILES_IN_TIP;
  const shown = paths.slice(0, MOST_FILES_IN_TIP).join('\n');
  return (rest > 0 ? `${shown}\nand ${rest} more` : shown) || undefined;
}

function Claims({ submission: { claimAudit }, order }: SubmissionReportProps) {
  if (!claimAudit || claimAudit.passed === null) {
    return (
      <p>
        Claims: <NullValue kind="pending" reason="The claim audit has not run yet" />
      </p>
    );
  }
  if (claimAudit.passed) return <Proof tone="pass">Claims: all grounded</Proof>;
  // Its own count leaves out what contradicts a fact.
  const what = order.claim_audit
    ? claimFlagLabel(order.claim_audit)
    : `${claimAudit.unverifiedCount} not grounded`;
  return <Proof tone="fail">Claims: {what}</Proof>;
}

const SIGNS = { pass: Check, fail: CircleX, warn: TriangleAlert, neutral: CircleMinus, data: CircleMinus };

function Proof({ tone, children }: { tone: keyof typeof SIGNS; children: ReactNode }) {
  const Sign = SIGNS[tone];
  return (
    <p data-tone={tone}>
      <Sign />
      <span>{children}</span>
    </p>
  );
}
