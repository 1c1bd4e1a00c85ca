/*
 * Shows a site's open alerts first and then the evidence behind them: detectors, recent events,
 * reachability checks and certificates. One query feeds it all. Whether an alert is open decides
 * the layout: with one, the checks lie open below it; without, they are folded behind a one-line
 * summary. Parts with no entries are left out, so that no empty headings appear.
 */
import type { AlertList } from '#shared/daemon-registry/outputs/alerts.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { formatTimestamp } from '../../../../components/format/dates.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Columns, Section } from '../../../../components/pieces/section.tsx';
import { Age } from '../../../../components/site/age.tsx';
import { useAlerts } from '../../../../components/site/site-queries.ts';
import type { LensProps } from '../../lenses.ts';
import { checkText, EVENT_LABELS, quietSummary } from './alert-words.ts';
import { DetectorTable } from './detector-table.tsx';
import { OpenAlerts } from './open-alerts.tsx';
import styles from './site-alerts.module.css';

/**
 * The limit for events and for reachability checks alike. Certificates are not cut.
 */
const SHOWN = 12;

/** What was found wrong with the site, and what looks for it. */
export function SiteAlerts({ siteUid }: LensProps) {
  const { data, error } = useAlerts(siteUid);
  // Alerts in another state are dropped here. The list is empty while there is no data as well, so
  // it can't by itself mean that the site is quiet; the summary that says so is rendered only once
  // data is there.
  const open = data?.alerts.filter(({ state }) => state === 'open') ?? [];
  return (
    <Section title="Alerts & Checks" aria-label="Alerts and checks">
      <p className="small muted prose">
        Checked every five minutes while the daemon runs; slower checks a few times a day.
      </p>
      <div className={styles.body}>
        {error && <Banner tone="fail">{inWords(error)}</Banner>}
        {open.length > 0 && <OpenAlerts alerts={open} />}
        {!data && <p className="muted">Loading alerts…</p>}
        {data &&
          (open.length > 0 ? (
            <Checks {...data} />
          ) : (
            <Disclosure summary={quietSummary(data.detectors)}>
              <Checks {...data} />
            </Disclosure>
          ))}
      </div>
    </Section>
  );
}

/**
 * Takes the list without its alerts, since the open ones are drawn above. It is shared by the
 * folded and the unfolded layout, which keeps the two the same inside.
 */
function Checks(found: Omit<AlertList, 'alerts'>) {
  return (
    <div className={styles.body}>
      {found.detectors.length > 0 && <DetectorTable detectors={found.detectors} />}
      <WhatHappened {...found} />
    </div>
  );
}

/**
 * Events and checks are cut from opposite ends. Events keep their first 12 in the order given.
 * Checks keep their last 12 and are then reversed, so of 20 the twentieth comes first and the
 * ninth last. If the order in which either list arrives changes, its slice must change too. The
 * slice makes a copy, so reversing it leaves the query's data as it was.
 */
function WhatHappened({ events, checks, certificates }: Omit<AlertList, 'alerts'>) {
  // Without this, three empty lists would still leave an empty set of columns on the page.
  if (events.length + checks.length + certificates.length === 0) return null;
  return (
    <Columns className={styles.columns}>
      {events.length > 0 && (
        <Section title="Recent alert history" level={3}>
          <ul aria-label="Recent alert history">
            {events.slice(0, SHOWN).map(({ id, at, event, kind, summary }) => (
              <li key={id}>
                <Age at={at} unknown="Time not recorded" /> <b className="strong">{EVENT_LABELS[event]}</b> ·{' '}
                {INBOX_KINDS[kind].label}: {summary}
              </li>
            ))}
          </ul>
        </Section>
      )}
      {checks.length > 0 && (
        <Section title="Latest reachability checks" level={3}>
          <ul aria-label="Latest reachability checks">
            {checks
              .slice(-SHOWN)
              .reverse()
              .map((check) => (
                <li key={check.checkedAt}>
                  <Age at={check.checkedAt} unknown="Time not recorded" />{' '}
                  {checkText(check.outcome, check.httpStatus)}
                  {check.elapsedMs !== null && ` · ${formatInt(check.elapsedMs)} ms`}
                  {check.afterWake && ' · first check after sleep'}
                </li>
              ))}
          </ul>
        </Section>
      )}
      {certificates.length > 0 && (
        <Section title="Certificate" level={3}>
          <ul aria-label="Certificates">
            {certificates.map(({ host, notAfter, issuer }) => (
              <li key={host}>
                {host}: expires {formatTimestamp(notAfter)}, issued by{' '}
                {issuer ?? <NullValue reason="The certificate did not name its issuer" label="unknown" />}.
              </li>
            ))}
          </ul>
        </Section>
      )}
    </Columns>
  );
}
