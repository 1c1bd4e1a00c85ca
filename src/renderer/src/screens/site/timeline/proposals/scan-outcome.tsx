/*
 * Puts the result of the last git scan into words, for the panel that lists the proposals.
 */
import type { GitScan } from '#shared/daemon-registry/release-proposals.ts';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import styles from './release-proposals-panel.module.css';

/**
 * Keyed by the outcome type, so a new outcome without a label here fails the type check.
 */
export const SCAN_OUTCOME_TEXT: Readonly<Record<GitScan['outcome'], string>> = {
  ok: 'Read',
  no_repo: 'No repository linked',
  repo_missing: 'Repository folder missing',
  not_a_repo: 'Not a git repository',
  no_deploy_branch: 'No deploy branch found',
  unreadable: 'History unreadable',
};

/** Why a history suggested nothing, where there is more to say than that it was read. */
export function ScanOutcome({ scan }: { scan: GitScan | undefined }) {
  // Nothing shows without a scan or after a good one with no reason. A good scan that has a reason
  // shows it as plain text.
  if (!scan || (scan.outcome === 'ok' && !scan.reason)) return null;
  if (scan.outcome === 'ok') return <p>{scan.reason}</p>;
  // Failed outcomes get a badge, and a general sentence where no reason came with them.
  return (
    <p className={styles.outcome}>
      <StatusBadge tone="neutral" icon="none" label={SCAN_OUTCOME_TEXT[scan.outcome]} />
      <span>{scan.reason || 'The history was not read.'}</span>
    </p>
  );
}
