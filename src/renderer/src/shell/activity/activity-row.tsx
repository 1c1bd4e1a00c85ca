/*
 * Draws one logged action as a list item, with its payload laid out on request. The row keeps no
 * state: the parent says whether it is unfolded and hears of clicks through `onToggle`. `nodeOf`
 * combines the status with the write check into one key, which sets both the marker's `data-kind`
 * and its tooltip.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { actorLabel } from '#shared/actor-label.ts';
import { formatTimestamp } from '../../components/format/dates.ts';
import { LinkButton } from '../../components/pieces/button.tsx';
import { StatusBadge } from '../../components/pieces/status-badge.tsx';
import { tip } from '../../components/pieces/tip.ts';
import { type ActivityEvent, isWriteAction, prettyJson, statusMeta } from './activity-event.ts';
import styles from './activity-row.module.css';

interface ActivityRowProps {
  event: ActivityEvent;
  isUnfolded: boolean;
  onToggle: () => void;
}

/**
 * The keys serve three uses: `nodeOf` returns them, the marker carries them as `data-kind`, and
 * they look up the tooltip. Renaming one means changing the stylesheet's selectors too, if it
 * matches on them.
 */
const NODES = {
  fail: 'Refused or errored action',
  read: 'Read-only telemetry query',
  ok: 'Completed write action',
};

/** One thing that somebody had the service do, with what was logged of it on request. */
export function ActivityRow({ event, isUnfolded, onToggle }: ActivityRowProps) {
  const { actor, toolOrAction, status, ts, summary, payloadJson } = event;
  const node = nodeOf(event);
  return (
    <li className={styles.row}>
      <span className={styles.node} data-kind={node} aria-hidden {...tip(NODES[node])} />
      <div className={styles.line}>
        <span className={styles.actor}>{actorLabel(actor)}</span>
        <span className="mono clip">{toolOrAction}</span>
        <StatusBadge {...statusMeta(status)} />
        <time dateTime={ts} className="small muted num" {...tip(formatTimestamp(ts))}>
          {formatTimestamp(ts, { timeOnly: true })}
        </time>
      </div>
      <p>{summary}</p>
      <LinkButton aria-expanded={isUnfolded} onClick={onToggle}>
        {isUnfolded ? <ChevronDown /> : <ChevronRight />}
        {isUnfolded ? 'Hide Payload' : 'Inspect JSON'}
      </LinkButton>
      {isUnfolded && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, so the keyboard has to reach it.
        <pre tabIndex={0} className="mono">
          {prettyJson(payloadJson)}
        </pre>
      )}
    </li>
  );
}

function nodeOf(event: ActivityEvent): keyof typeof NODES {
  // The status is tested first, so a failed read counts as "fail" and not as "read": a rejected
  // `runs.list` gets the marker of a refusal.
  if (event.status === 'rejected' || event.status === 'error') return 'fail';
  return isWriteAction(event) ? 'ok' : 'read';
}
