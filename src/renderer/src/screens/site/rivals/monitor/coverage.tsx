import type { RivalMonitor } from '#shared/competitors/rival-monitor.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { Stamp } from '../stamp.tsx';
import styles from './rivals-panel.module.css';

/** What the report was made of. */
export function Coverage({ report }: { report: RivalMonitor }) {
  const { asOf, timeZone, coverage, limited, omittedDomains } = report;
  const { pages, rankChecks, answers, excludedAnswers } = coverage;
  const counts = [plural(pages, 'page'), plural(rankChecks, 'search check'), plural(answers, 'AI answer')];
  return (
    <footer className={`${styles.coverage} small muted num`}>
      <p>
        Saved evidence as at <Stamp at={asOf} timeZone={timeZone} /> · {counts.join(' · ')}
        {excludedAnswers > 0 && ` (${formatInt(excludedAnswers)} excluded)`}
      </p>
      {limited && <p>Partial coverage. Only a selection of the most recent checks is shown.</p>}
      {omittedDomains > 0 && <p>{plural(omittedDomains, 'other domain')} outside this list.</p>}
    </footer>
  );
}
