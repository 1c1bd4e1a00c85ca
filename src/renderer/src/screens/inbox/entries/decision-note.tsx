/*
 * Puts an entry's decision into one sentence, and draws nothing when there is none. The wording is
 * kept apart from the component, so it can be tested as plain text.
 */
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { plainAge } from '#shared/plain-age.ts';
import { UNKNOWN } from '../../../components/format/figures.ts';
import { formatWhen } from '../actions/snooze.ts';
import styles from './entry-row.module.css';

type Decided = Pick<InboxEntry, 'severity' | 'group' | 'decision'>;

/** What the owner decided about an entry, and why it is back if it is. */
export function DecisionNote({ entry }: { entry: Decided }) {
  const text = decisionText(entry);
  return (
    text && (
      <p className={styles.decision} data-worse={entry.decision?.lapsed === 'worse'}>
        {text}
      </p>
    )
  );
}

export function decisionText({ severity, group, decision }: Decided): string | null {
  if (!decision) return null;
  const { state, until, decidedAt, severityAtDecision, lapsed, pagesAtDecision } = decision;
  // A lapsed decision is told first, since state still holds "snoozed" or "dismissed" after the
  // entry has come back.
  if (lapsed === 'worse') {
    // The most concrete reason wins: 3 pages at the decision and 5 now gives the page counts. With
    // 5 and 5 it falls through to the severities.
    if (pagesAtDecision !== undefined && group && group.pageCount > pagesAtDecision)
      return `Back early: it was on ${pagesAtDecision} pages when it was ${state}, and is now on ${group.pageCount}.`;
    if (severity === severityAtDecision)
      return `Back early: it got worse or happened again since it was ${state}.`;
    return `Back early: it got worse since it was ${state} (it was ${severityAtDecision}, now ${severity}).`;
  }
  if (lapsed === 'snooze_ended') return 'Back: the snooze ended.';
  if (state === 'snoozed')
    return `Snoozed until ${formatWhen(until)} (${plainAge(until) ?? UNKNOWN}). It comes back sooner if it gets worse.`;
  // The age is left out of the sentence when it can't be told.
  const age = plainAge(decidedAt);
  return `Dismissed${age ? ` ${age}` : ''}. It comes back if it gets worse or happens again.`;
}
