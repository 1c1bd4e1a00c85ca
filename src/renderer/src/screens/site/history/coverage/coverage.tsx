import { Database } from 'lucide-react';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Fold } from '../fold.tsx';
import { useOpenSourceSetting } from '../use-open-source-setting.ts';
import styles from './coverage.module.css';

/** Where the figures come from, and how many of the days have any. */
export function Coverage({ report }: { report: SiteHistory }) {
  const { siteUid, days, property, ga4Property, filterScope, previous, current } = report;
  const { searchFrom, searchThrough, organicThrough } = report;
  const openSource = useOpenSourceSetting(siteUid);
  const ofDays = `/${plural(days, 'day')}`;
  const summary = [
    property ? `Search ${current.searchDays}${ofDays}` : 'Search Console unlinked',
    ga4Property ? `Analytics ${current.organicDays}${ofDays}` : 'Analytics unlinked',
  ];
  // It says why, and where the figures of an earlier property are.
  const isWithout = Boolean(property) && [previous, current].some(({ searchDays }) => searchDays === 0);
  return (
    <section className={styles.coverage}>
      <Fold icon={Database} title="Sources and coverage" text={summary.join(' · ')} isOpen={isWithout}>
        <div className={styles.sources}>
          <p>
            Search Console · {scopeLabel(filterScope)} · Pacific time · {countsOf(report, 'searchDays')}.
            {searchFrom &&
              searchThrough &&
              ` Saved dates from ${formatCalendarDate(searchFrom)} to ${formatCalendarDate(searchThrough)}.`}
            {!property && openSource && (
              <Button size="small" onClick={() => openSource('gsc_property')}>
                Link Search Console
              </Button>
            )}
          </p>
          <p>
            Google Analytics · Property time · {countsOf(report, 'organicDays')}.
            {organicThrough && ` Organic data through ${formatCalendarDate(organicThrough)}.`}
            {!ga4Property && openSource && (
              <Button size="small" onClick={() => openSource('ga4_property_id')}>
                Link Analytics
              </Button>
            )}
          </p>
          <p>
            Dates follow each source. Site events use {report.timeZone}. Site checks use UTC. A dash marks a
            missing reading. Partial totals include only days with readings. Changes require both periods to
            be complete.
          </p>
          {report.caveats.map((caveat) => (
            <p key={caveat}>{caveat}</p>
          ))}
        </div>
      </Fold>
    </section>
  );
}

function countsOf({ days, previous, current }: SiteHistory, key: 'searchDays' | 'organicDays'): string {
  return `${current[key]} of ${plural(days, 'selected day')} · ${previous[key]} of ${plural(days, 'comparison day')}`;
}
