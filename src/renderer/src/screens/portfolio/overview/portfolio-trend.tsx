/*
 * Shows the total clicks of the comparable sites in two periods, with the change between them and
 * a daily chart, and expands to a table of the sites behind the total. All of it reads from one
 * comparison; a newly chosen period goes out through `select` and returns as another comparison.
 * Where no site can be compared, a sentence replaces the figures and may offer the shorter period.
 */
import { ChevronDown } from 'lucide-react';
import { useId, useState } from 'react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { formatDeltaPct, formatInt, plural } from '../../../components/format/figures.ts';
import { LinkButton } from '../../../components/pieces/button.tsx';
import { Choice } from '../../../components/pieces/choice.tsx';
import { Figure } from '../../../components/pieces/figure.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import { comparePortfolio, type PortfolioComparison } from '../model/compare-portfolio.ts';
import type { PeriodDays } from '../model/portfolio-view.ts';
import { ClickChart } from './click-chart.tsx';
import { ClickSources } from './click-sources.tsx';
import styles from './portfolio-trend.module.css';

interface PortfolioTrendProps {
  comparison: PortfolioComparison;
  rows: readonly PortfolioRow[];
  select: (days: PeriodDays) => void;
}

/**
 * Constant, so that the values keep the literal types 7 and 28 and are not widened to number.
 */
const PERIODS = [
  { value: 7, label: '7d', name: '7 days' },
  { value: 28, label: '28d', name: '28 days' },
] as const;

/** The clicks of all sites that can be compared, and on request which these are. */
export function PortfolioTrend({ comparison, rows, select }: PortfolioTrendProps) {
  const [isExpanded, setIsExpanded] = useState(false);
  // Joins the button to the table it expands. The button refers to it only while expanded, as the
  // table is not rendered otherwise.
  const sourcesId = useId();
  // `through` can be missing, and then no choice of period is offered.
  const { days, through, movements, scope } = comparison;
  return (
    <>
      <Section
        className={styles.trend}
        title="Google Search clicks"
        note={
          <button
            type="button"
            className={styles.coverage}
            aria-expanded={isExpanded}
            aria-controls={isExpanded ? sourcesId : undefined}
            onClick={() => setIsExpanded(!isExpanded)}
            {...tip('Check which sites contribute to this comparison')}
          >
            {movements.size} of {plural(rows.length, 'site')}
            {movements.size > 0 && ` · ${scope}`}
            <ChevronDown />
          </button>
        }
        actions={
          through && <Choice label="Days per comparison" options={PERIODS} value={days} onChange={select} />
        }
      >
        <Totals comparison={comparison} rows={rows} select={select} />
      </Section>
      {isExpanded && <ClickSources id={sourcesId} comparison={comparison} rows={rows} />}
    </>
  );
}

/**
 * The rows serve only to try the shorter period; the figures come from the comparison.
 */
function Totals({ comparison, rows, select }: PortfolioTrendProps) {
  const { days, through, current, previous, series } = comparison;
  // Null means that no site could be compared. A total of 0 is a result and goes on to the
  // figures.
  if (current === null || previous === null) {
    // Two periods of 28 days need 56 complete days, two of 7 only 14, so sites may qualify for the
    // shorter one. The second comparison runs only when the first has failed at 28 days and there
    // is a last day; its count decides whether the link appears.
    const inAWeek = days === 28 && through ? comparePortfolio(rows, 7).movements.size : 0;
    return (
      <p className="muted">
        No site has two complete {days}-day periods of final Search Console data.{' '}
        {inAWeek > 0 && (
          <LinkButton onClick={() => select(7)}>Compare {plural(inAWeek, 'site')} over 7 days</LinkButton>
        )}
      </p>
    );
  }
  // The chart is keyed by the period's length, so another period starts it afresh. Otherwise day
  // 20, picked among 28, would be looked up in a period of 7. Without a daily series the totals
  // still show.
  return (
    <div className={styles.clicks}>
      <div className={styles.totals}>
        <Figure complete>{formatInt(current)}</Figure>
        <p>
          <Change current={current} previous={previous} />
        </p>
        <p className="muted">
          vs {formatInt(previous)} in the previous {days} days
        </p>
      </div>
      {series ? (
        <ClickChart key={days} series={series} through={through} days={days} />
      ) : (
        <p className="muted">Restart the background service after updating to see the daily comparison.</p>
      )}
    </div>
  );
}

/**
 * Gives the difference in clicks and, where there is one, the percentage.
 */
function Change({ current, previous }: { current: number; previous: number }) {
  const difference = current - previous;
  if (difference === 0) return <span className="muted">No change</span>;
  // Growth from 0 has no percentage, so 0 to 12 clicks reads just +12.
  const share = previous === 0 ? '' : ` (${formatDeltaPct(current, previous)?.text})`;
  return (
    <span className={difference > 0 ? 'up' : 'down'}>
      {difference > 0 && '+'}
      {formatInt(difference)}
      {share}
    </span>
  );
}
