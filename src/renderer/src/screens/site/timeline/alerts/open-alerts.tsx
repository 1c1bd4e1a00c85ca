/*
 * Lists the open alerts it is given, with severity, summary and the times they were seen. It
 * doesn't filter: the caller passes only those that are open. An alert about lost traffic also
 * gets a button that leads to the investigation lens of its site, and how recently the alert was
 * opened decides whether that button points at the week's comparison.
 */
import type { AlertRecord } from '#bridge/calls/alerts-calls.ts';
import { DAY_MS } from '#shared/durations.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { Age } from '../../../../components/site/age.tsx';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import { severityBadge, severityTone } from './alert-words.ts';
import styles from './site-alerts.module.css';

/** So long the last week beside the one before shows the loss best. */
const FRESH_MS = 7 * DAY_MS;

/**
 * The data-focus mark is built from the alert's key by inboxFocus. The occurrence is mentioned
 * from the second one on.
 */
export function OpenAlerts({ alerts }: { alerts: AlertRecord[] }) {
  return (
    <ul aria-label="Open alerts" className={styles.open}>
      {alerts.map(
        ({ key, siteUid, kind, severity, summary, firstSeenAt, lastSeenAt, openedAt, occurrence }) => (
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
            {kind === 'traffic_drop' && <Investigate siteUid={siteUid} openedAt={openedAt} />}
          </li>
        ),
      )}
    </ul>
  );
}

/** Where the searches and pages are named that lost the clicks. */
function Investigate({ siteUid, openedAt }: Pick<AlertRecord, 'siteUid' | 'openedAt'>) {
  const openTarget = useOpenTarget();
  // An alert opened three days ago is fresh; one opened exactly seven days ago no longer is. A
  // time that can't be parsed gives NaN, which compares as false, so the lens is then opened
  // without a focus.
  const isFresh = Date.now() - Date.parse(openedAt) < FRESH_MS;
  const focus = isFresh ? inboxFocus.investigationWeek : null;
  // Without a way to open a target there is no button. The check comes after the hook, which has
  // to be called on every render.
  if (!openTarget) return null;
  return (
    <LinkButton
      arrow
      data-offline-ok=""
      onClick={() => openTarget({ view: 'site', siteUid, lens: 'investigation', focus })}
    >
      Investigate what was lost
    </LinkButton>
  );
}
