import type { AlertRecord } from '#bridge/calls/alerts-calls.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { Age } from '../../../../components/site/age.tsx';
import { severityBadge, severityTone } from './alert-words.ts';
import styles from './site-alerts.module.css';

export function OpenAlerts({ alerts }: { alerts: AlertRecord[] }) {
  return (
    <ul aria-label="Open alerts" className={styles.open}>
      {alerts.map(({ key, kind, severity, summary, firstSeenAt, lastSeenAt, occurrence }) => (
        <li key={key} data-focus={inboxFocus.alert(key)}>
          <h3>
            {INBOX_KINDS[kind].label}{' '}
            <StatusBadge tone={severityTone(severity)} label={severityBadge(severity)} />
          </h3>
          <p>{summary}</p>
          <p className="small muted">
            {INBOX_KINDS[kind].meaning} First seen{' '}
            <Age at={firstSeenAt} unknown="First seen time not recorded" />, last seen{' '}
            <Age at={lastSeenAt} unknown="Last seen time not recorded" />
            {occurrence > 1 && ` · occurrence ${occurrence}`}.
          </p>
        </li>
      ))}
    </ul>
  );
}
