/*
 * Shows what an audit found in a change: an overall badge, the counts, a bar of their proportions,
 * a banner when something needs attention and a table of findings that can be filtered. Without an
 * audit it shows only an explanation. WORDS drives the rest: its keys, listed from worst to best,
 * give the order of the filters and of the rows, and the bar runs through them in reverse. The
 * filter narrows the table only; badge, counts, bar and banner describe the whole audit.
 */
import { ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import type { ClaimAuditFinding, WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Choice } from '../../../../components/pieces/choice.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge, type StatusTone } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import styles from './claim-diff-inspector.module.css';

type ClaimStatus = ClaimAuditFinding['status'];

interface ClaimDiffInspectorProps {
  /** Null while no submission has been audited. */
  claimAudit: WorkOrderItem['claim_audit'];
  /**
   * Affects only the overall badge: an order in needs_input is not called grounded, even when its
   * audit passed.
   */
  workOrderStatus: WorkOrderItem['status'];
}

const WORDS: Readonly<Record<ClaimStatus, { tone: StatusTone; label: string }>> = {
  mismatch: { tone: 'fail', label: 'Mismatch' },
  unverified: { tone: 'warn', label: 'Unverified' },
  verified: { tone: 'pass', label: 'Verified' },
};
/** The worst first */
const ORDER = Object.keys(WORDS) as ClaimStatus[];
/**
 * 'as const' keeps 'all' a literal type. Widened to string, the options would no longer fit the
 * filter state that Choice sets.
 */
const FILTERS = [
  { value: 'all', label: 'All' } as const,
  ...ORDER.map((value) => ({ value, label: WORDS[value].label })),
];

/**
 * Each cell depends on its finding alone, so the columns can stand outside the component and are
 * the same array on every render.
 */
const COLUMNS: readonly Column<ClaimAuditFinding>[] = [
  { id: 'category', heading: 'Category', width: 74, cell: ({ category }) => <Category name={category} /> },
  { id: 'claim', heading: 'Extracted Claim', least: 104, cell: (finding) => <Claim {...finding} /> },
  { id: 'status', heading: 'Status', width: 88, cell: ({ status }) => <StatusBadge {...WORDS[status]} /> },
  {
    id: 'fact',
    heading: 'Verified Fact Key',
    width: 110,
    // Only null counts as having no matching fact, and the reason is given in place of the key.
    cell: ({ matchedFactKey }) =>
      matchedFactKey === null ? (
        <NullValue reason="No verified fact matches this claim" kind="absent" />
      ) : (
        <span className={`mono muted ${styles.fact}`}>{matchedFactKey}</span>
      ),
  },
  {
    id: 'detail',
    heading: 'Audit Detail',
    least: 104,
    cell: ({ detail }) => <span className="small muted">{detail}</span>,
  },
];

/** What a change says about the business, held against the verified facts. */
export function ClaimDiffInspector({ claimAudit, workOrderStatus }: ClaimDiffInspectorProps) {
  // Must stay above the early return for a missing audit: hooks have to run in the same order on
  // each render, also on the one where the first audit arrives.
  const [filter, setFilter] = useState<ClaimStatus | 'all'>('all');
  const title = (
    <span className={styles.title}>
      <ShieldCheck />
      Claims checked against your facts
    </span>
  );
  if (!claimAudit) {
    return (
      <Section title={title} note={<StatusBadge tone="neutral" icon="none" label="Awaiting Submission" />}>
        <p className="muted prose">
          When a coding agent submits a patch or draft brief, every ABN, trade licence, phone number, suburb
          claim, warranty and price in it is checked against your verified facts here.
        </p>
      </Section>
    );
  }

  const { passed, verifiedCount, unverifiedCount, findings } = claimAudit;
  // Counts over all findings, not the filtered rows, so choosing a filter does not change the
  // numbers.
  const countOf = (wanted: ClaimStatus) => findings.filter(({ status }) => status === wanted).length;
  // The verified number is the audit's own, held at zero or above; the other two are counted from
  // the findings. Together they size the bar.
  const counts = {
    verified: Math.max(0, verifiedCount),
    unverified: countOf('unverified'),
    mismatch: countOf('mismatch'),
  };
  // Either sign is enough: an audit that did not pass, or one that still counts unverified claims.
  // With no mismatch, this alone decides whether the banner appears.
  const isFlagged = !passed || unverifiedCount > 0;
  // The worst case is tested first. One mismatch beside two unverified claims gives a failing '1
  // Mismatch', and the unverified ones do not show in the badge. A passed audit on an order in
  // needs_input gets the warning badge but no banner.
  const overall = counts.mismatch
    ? ({ tone: 'fail', label: `${counts.mismatch} Mismatch` } as const)
    : isFlagged || workOrderStatus === 'needs_input'
      ? ({ tone: 'warn', label: 'Needs Input' } as const)
      : ({ tone: 'pass', label: 'All Claims Grounded' } as const);
  // Both steps give new arrays, so findings keeps its own order and rowKey can use a finding's
  // position in it: the key stays the same under each filter. Findings of equal status keep the
  // audit's order, since the sort is stable.
  const shown = findings
    .filter(({ status }) => filter === 'all' || status === filter)
    .toSorted((a, b) => ORDER.indexOf(a.status) - ORDER.indexOf(b.status));

  return (
    <Section
      title={title}
      aria-label="Claims checked against your facts"
      note={<StatusBadge {...overall} />}
      actions={
        <Choice
          label="Filter claim audit findings"
          options={FILTERS}
          value={filter}
          onChange={setFilter}
          data-offline-ok=""
        />
      }
    >
      <p className="small muted num">
        {verifiedCount} verified · {counts.unverified} unverified · {counts.mismatch} mismatch
      </p>
      <GroundingBar counts={counts} />
      {(isFlagged || counts.mismatch > 0) && (
        <Banner tone={counts.mismatch ? 'fail' : 'warn'} role="status">
          {counts.mismatch
            ? 'A claim does not match your verified facts. Fix the claim, or update the verified fact, before the work goes into a pull request.'
            : 'Ungrounded claim(s) flagged Needs Input. Add provenance-backed entries in Settings › Facts, proof and decisions, or remove the claim.'}
        </Banner>
      )}
      <div className={styles.claims}>
        <Table
          label="Claims found in the change"
          density="tall"
          columns={COLUMNS}
          rows={shown}
          rowKey={(finding) => String(findings.indexOf(finding))}
          rowProps={({ status }) => ({ className: styles[status] })}
          instead="No factual claims match this filter."
        />
      </div>
    </Section>
  );
}

/**
 * Draws one part for each status that occurs, verified first and mismatch last. The count is the
 * part's flexGrow, so 6 verified, 2 unverified and 1 mismatch grow as 6 to 2 to 1. A status with
 * none gets no part.
 */
function GroundingBar({ counts }: { counts: Readonly<Record<ClaimStatus, number>> }) {
  const { verified, unverified, mismatch } = counts;
  // The bar is a single image to assistive technology, so its label has to carry all three
  // numbers, zeros included.
  const named = `${verified} verified, ${unverified} unverified, ${mismatch} mismatch`;
  return (
    <div role="img" className={styles.grounding} aria-label={`Claim grounding distribution: ${named}`}>
      {ORDER.toReversed()
        .filter((status) => counts[status] > 0)
        .map((status) => (
          <span
            key={status}
            data-tone={WORDS[status].tone}
            style={{ flexGrow: counts[status] }}
            data-tip={`${counts[status]} ${status}`}
          />
        ))}
    </div>
  );
}

function Category({ name }: { name: string }) {
  return <span className="mono muted">{name.toUpperCase()}</span>;
}

function Claim({ extracted, status }: ClaimAuditFinding) {
  // A mismatch is put in an 's' element, HTML's mark for text that is no longer accurate; other
  // claims are set in 'b'.
  const Text = status === 'mismatch' ? 's' : 'b';
  return (
    <Text className={`clip ${styles.claim}`} {...tip(extracted, extracted)}>
      {extracted}
    </Text>
  );
}
