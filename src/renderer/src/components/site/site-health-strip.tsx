import type { SiteRecord } from '#bridge/records/site-record.ts';
import type { SiteHealth, SiteHealthProblem } from '#shared/daemon-registry/outputs/site-health.ts';
import { inWords } from '../../bridge/in-words.ts';
import { plural } from '../format/figures.ts';
import { nameFailures } from '../format/name-failures.ts';
import { Disclosure } from '../pieces/disclosure.tsx';
import { StatusBadge, type StatusTone } from '../pieces/status-badge.tsx';
import { tip } from '../pieces/tip.ts';
import { Age } from './age.tsx';
import { CheckItem } from './check-item.tsx';
import { HealthBadge } from './health-badge.tsx';
import styles from './site-health-strip.module.css';
import { useSiteHealth } from './use-site-health.ts';

type Connections = Pick<
  SiteRecord,
  'url' | 'gsc_property' | 'ga4_property_id' | 'has_gbp' | 'has_local_grid'
>;

interface SiteHealthStripProps {
  /** Null while the site isn't known */
  siteUid: string | null;
  connections?: Connections;
}

const SEVERITY_TONES: Readonly<Record<SiteHealthProblem['severity'], StatusTone>> = {
  high: 'fail',
  medium: 'warn',
  info: 'data',
};

/** One line on whether a site answers and its data keeps coming in; opened, the checks behind it. */
export function SiteHealthStrip({ siteUid, connections }: SiteHealthStripProps) {
  const { site, error } = useSiteHealth(siteUid);
  if (siteUid === null) return null;
  return (
    <section aria-label="Site health" className={styles.strip} data-state={site?.state}>
      {site ? (
        <Health site={site} connections={connections} />
      ) : (
        <p className="muted">
          {error ? `Site health could not be read: ${inWords(error)}` : 'Reading site health…'}
        </p>
      )}
    </section>
  );
}

function Health({ site, connections }: { site: SiteHealth; connections: Connections | undefined }) {
  const { siteUid, state, reason, checkedAt, checks, problems } = site;
  return (
    <Disclosure
      className={styles.health}
      summary={
        <>
          <HealthBadge state={state} />
          <span className={`clip ${styles.reason}`} {...tip(reason, reason)}>
            {reason}
          </span>
          <span className={styles.checked}>
            Last checked <Age at={checkedAt} unknown="This site has never been checked" /> ·{' '}
            {plural(checks.length, 'check')}
          </span>
        </>
      }
    >
      {problems.length > 0 && (
        <ul aria-label="Stopped or failed" className={styles.problems}>
          {problems.map(({ key, severity, label, title, detail, focus }) => (
            <li key={key} data-focus={focus ?? undefined}>
              <StatusBadge tone={SEVERITY_TONES[severity]} label={label} />
              <span>
                {title} <span className="muted">{nameFailures(detail)}</span>
              </span>
            </li>
          ))}
        </ul>
      )}
      <ul aria-label="Sources" className={styles.checks}>
        {checks.map((check) => (
          <CheckItem key={check.key} check={check} siteUid={siteUid} />
        ))}
      </ul>
      {connections && (
        <p className={styles.connections}>
          <span>{connections.url}</span>
          <span>Search Console: {connections.gsc_property ?? 'unlinked'}</span>
          <span>GA4: {connections.ga4_property_id ?? 'unlinked'}</span>
          {connections.has_gbp && <span>Google Business Profile</span>}
          {connections.has_local_grid && <span>Local Grid</span>}
        </p>
      )}
    </Disclosure>
  );
}
