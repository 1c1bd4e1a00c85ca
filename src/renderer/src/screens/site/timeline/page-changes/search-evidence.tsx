/*
 * Compares the Google clicks and impressions of one changed page between a week before the change
 * and a week after it. Without a linked Search Console the section offers only the link to the
 * settings; otherwise the figures come first, then the dates behind them and, for stale data, a
 * note. Numbers pass one gate: unless both weeks are whole and both counts are known on both
 * sides, the reader gets the reason and the coverage instead. Everything is derived from the
 * change and the report passed in, and nothing is kept between renders.
 */
import { ArrowDown, ArrowUp, Minus } from 'lucide-react';
import type { PageChange, PageChanges } from '#shared/history/page-changes.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { useWorkspace } from '../../workspace.ts';
import styles from './page-changes.module.css';

/**
 * Measured days each side needs before its totals are shown, and the denominator of the coverage
 * line, as in "Before 5/7".
 */
const WEEK = 7;

interface SearchEvidenceProps {
  change: PageChange;
  report: PageChanges;
}

/** A page's searches in the week before its last check without the change, and in the week after the first with it. */
export function SearchEvidence({ change, report }: SearchEvidenceProps) {
  const { state } = change.performance;
  return (
    <section aria-label="Search Console comparison" className={styles.searches}>
      <h4>
        Google Search{' '}
        <span className="small muted">
          · {change.queryOmitted ? 'This URL variant' : 'This page'} · All countries · Seven days either side
        </span>
      </h4>
      {state === 'unlinked' ? <NotLinked /> : <Weeks change={change} report={report} />}
    </section>
  );
}

function NotLinked() {
  const { onOpenSiteSettings } = useWorkspace();
  return (
    <p>
      <LinkButton onClick={onOpenSiteSettings}>Link Search Console</LinkButton> to compare this page across
      both weeks.
    </p>
  );
}

function Weeks({ change, report }: SearchEvidenceProps) {
  const { before, after } = change.performance;
  const { dataThrough, property, stale } = report;
  // Typed after `before`, so that one helper formats the range of either week.
  const days = ({ startDate, endDate }: typeof before) =>
    `${formatCalendarDate(startDate)} – ${formatCalendarDate(endDate)}`;
  return (
    <>
      <Figures change={change} />
      <Disclosure className="small" summary="Comparison dates · Pacific time">
        <p>
          Before {days(before)} · After {days(after)}
        </p>
        <p>The time between checks is excluded because the exact edit date is unknown.</p>
        {property && <p>Property · {property}</p>}
      </Disclosure>
      {stale && (
        <p className="small muted">
          Older search data{dataThrough && ` · Collected through ${formatCalendarDate(dataThrough)}`}
        </p>
      )}
    </>
  );
}

/** Only whole weeks are compared. */
function Figures({ change: { path, queryOmitted, performance } }: Pick<SearchEvidenceProps, 'change'>) {
  const { state, measuredPath, before, after } = performance;
  // A ready state is not enough: with 6 known days before and 7 after, the totals would differ by
  // the extra day alone, so such a pair is turned away as well.
  const isWhole = state === 'ready' && before.knownDays === WEEK && after.knownDays === WEEK;
  // Regrouped by figure instead of by week, so that one null check covers both sides of a figure
  // and the pair can be spread straight into its Metric.
  const [clicks, impressions] = [
    { before: before.clicks, after: after.clicks },
    { before: before.impressions, after: after.impressions },
  ];
  // Past this guard both pairs are typed as plain numbers, which Metric requires. A count of 0 is
  // a known figure and passes; only null fails.
  if (!isWhole || !isKnown(clicks) || !isKnown(impressions)) {
    // Waiting names the last day of the later week, the one still to be filled. Other cases share
    // the coverage sentence, including a ready state with missing days or a null count.
    return (
      <p>
        {state === 'waiting'
          ? `Waiting for final Search Console data through ${formatCalendarDate(after.endDate)}.`
          : 'Incomplete coverage. Both weeks need seven measured days for the same URL.'}{' '}
        <span className="muted num">
          Before {before.knownDays}/{WEEK} · After {after.knownDays}/{WEEK}
        </span>
      </p>
    );
  }
  return (
    <>
      {measuredPath && measuredPath !== path && (
        <p className="small muted">
          Measured path · <bdi>{measuredPath}</bdi>
          {queryOmitted && ' · Parameters hidden'}
        </p>
      )}
      <div className={styles.metrics}>
        <Metric label="Clicks" {...clicks} />
        <Metric label="Impressions" {...impressions} />
      </div>
      <p className="small muted">
        Other changes can affect these numbers. This comparison cannot establish cause.
      </p>
    </>
  );
}

/**
 * The narrowing to Pair rests on this test alone, so both sides have to stay checked here.
 */
function isKnown(figure: { before: number | null; after: number | null }): figure is Pair {
  return figure.before !== null && figure.after !== null;
}

interface Pair {
  before: number;
  after: number;
}

/**
 * Draws one figure as text and two bars. The arrow form and the bars are hidden from assistive
 * technology, which gets the "Before … After …" sentence instead. Only a rise is given its sign
 * here; that of a fall is left to formatInt.
 */
function Metric({ label, before, after }: Pair & { label: string }) {
  const change = after - before;
  // The larger week fills its bar: 40 before and 50 after give a scale of 50 and widths of 80% and
  // 100%. The floor of 1 keeps two zero weeks from dividing 0 by 0; both bars are then 0% wide.
  const scale = Math.max(1, before, after);
  const Icon = change === 0 ? Minus : change > 0 ? ArrowUp : ArrowDown;
  return (
    <div className={styles.metric}>
      <p className="small muted">{label}</p>
      <p className={styles.pair}>
        <span className="unseen">
          Before {formatInt(before)} After {formatInt(after)}
        </span>
        <span aria-hidden="true">
          {formatInt(before)} → <b>{formatInt(after)}</b>
        </span>
        <span className={change > 0 ? 'up' : change < 0 ? 'down' : 'muted'}>
          <Icon />
          {change === 0 ? 'Steady' : `${change > 0 ? '+' : ''}${formatInt(change)}`}
        </span>
      </p>
      <div aria-hidden="true">
        <i style={{ width: `${(before / scale) * 100}%` }} />
        <i style={{ width: `${(after / scale) * 100}%` }} />
      </div>
    </div>
  );
}
