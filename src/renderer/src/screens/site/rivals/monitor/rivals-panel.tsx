import { Radar, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import type { Rival, RivalMonitor } from '#shared/competitors/rival-monitor.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import type { LensProps } from '../../lenses.ts';
import { Coverage } from './coverage.tsx';
import { Domains } from './domains.tsx';
import { Evidence } from './evidence.tsx';
import styles from './rivals-panel.module.css';

type Filter = 'all' | 'changes' | 'older';

const FILTERS: { value: Filter; label: string; keeps: (rival: Rival) => boolean }[] = [
  { value: 'all', label: 'All rivals', keeps: () => true },
  { value: 'changes', label: 'With changes', keeps: ({ changes }) => changes > 0 },
  { value: 'older', label: 'Older data', keeps: ({ stale }) => stale },
];

/** What changed for each rival between its two latest checks. */
export function RivalsPanel({ siteUid }: LensProps) {
  const [filter, setFilter] = useState<Filter>('all');
  const [domain, setDomain] = useState<string | null>(null);
  const changes = { siteUid, invalidateDomains: ['runs', 'sites', 'timeline'] } as const;
  const monitor = useCall('site.rivalMonitor', { siteUid }, changes);
  const report = !monitor.error && monitor.data?.siteUid === siteUid ? monitor.data : undefined;
  const rivals = report?.rivals ?? [];
  const kept = rivals.filter(FILTERS.find(({ value }) => value === filter)!.keeps);
  const chosen = kept.find((rival) => rival.domain === domain) ?? kept[0];
  const hasPages = chosen !== undefined && chosen.pages.length > 0;
  const history = useCall('site.competitorHistory', { siteUid }, { ...changes, enabled: hasPages });

  function refresh() {
    monitor.reload();
    if (hasPages) history.reload();
  }

  return (
    <Section
      icon={Radar}
      title="Rival monitor"
      aria-label="Rival monitor"
      note={rivals.length > 0 && headLine(rivals)}
      actions={
        <>
          {rivals.length > 0 && (
            <SelectField
              label="Filter rival domains"
              layout="bare"
              data-offline-ok=""
              options={FILTERS}
              value={filter}
              onChange={(next) => {
                setFilter(next);
                setDomain(null);
              }}
            />
          )}
          <Button icon={RefreshCw} disabled={monitor.loading} onClick={refresh}>
            Refresh
          </Button>
        </>
      }
    >
      {monitor.stale && (
        <p role="status" className="muted">
          {report ? 'Offline · Showing a saved copy.' : 'Offline · No saved copy available.'}
        </p>
      )}
      {!report && !monitor.stale && <Unread isLoading={monitor.loading} />}
      {report && (
        <div className={styles.panel}>
          {chosen ? (
            <div className={styles.split}>
              <Domains rivals={kept} active={chosen.domain} onChoose={setDomain} />
              <Evidence
                key={chosen.domain}
                rival={chosen}
                report={report}
                history={!history.error && history.data?.siteUid === siteUid ? history.data : undefined}
                onRetryPages={history.error ? history.reload : null}
              />
            </div>
          ) : (
            <NoRival report={report} onShowAll={() => setFilter('all')} />
          )}
          <Coverage report={report} />
        </div>
      )}
    </Section>
  );
}

function headLine(rivals: readonly Rival[]): string {
  return `${plural(rivals.length, 'domain')} · ${rivals.filter(({ changes }) => changes > 0).length} with changes`;
}

function Unread({ isLoading }: { isLoading: boolean }) {
  if (isLoading) {
    return (
      <p role="status" className="muted">
        Reading saved rival checks…
      </p>
    );
  }
  return <p role="alert">Couldn’t load rival checks. Refresh to try again.</p>;
}

function NoRival({ report, onShowAll }: { report: RivalMonitor; onShowAll: () => void }) {
  if (report.rivals.length > 0) {
    return (
      <p className={styles.none}>
        No rivals match this filter.{' '}
        <Button size="small" data-offline-ok="" onClick={onShowAll}>
          Show all rivals
        </Button>
      </p>
    );
  }
  return (
    <div className={styles.none}>
      <h3 className="strong">{report.limited ? 'No rivals in these checks' : 'No rivals to compare yet'}</h3>
      <p className="muted prose">
        Drumel finds rivals in saved competitor page checks and search shortlists. The next matching check can
        reveal a change. This view only reads saved data.
      </p>
    </div>
  );
}
