/*
 * Draws one ranked list as a table with bars, counts and an engagement rate. Ranking keeps the
 * rows in the order given and holds a single piece of state, whether the list is unfolded. It
 * hands the largest session count to columnsOf, which scales the bars by it, and uses coverageText
 * to say in words which part of the period the list rests on.
 */
import { ChevronDown, ChevronUp } from 'lucide-react';
import { useId, useState } from 'react';
import type { TrafficRanking, TrafficRow } from '#shared/briefing/organic-traffic.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import styles from './organic-traffic.module.css';

/**
 * A list of five or fewer rows gets no button, as there would be nothing to unfold.
 */
const PREVIEW_ROWS = 5;

interface RankingProps {
  /**
   * Also the heading of the first column and the start of the coverage sentence, and in lower case
   * part of the button, as in “Show top 8 landing pages”. It has to be a plural for all of these
   * to read well.
   */
  label: 'Sources' | 'Landing pages';
  ranking: TrafficRanking;
  /** The days of the whole period */
  days: number;
}

/** One way to split the visits. It has a scale of its own: its ranks say nothing about the other list. */
export function Ranking({ label, ranking, days }: RankingProps) {
  const [isExpanded, setIsExpanded] = useState(false);
  // Two of these lists stand in the same section, so fixed ids would clash. This one ties the
  // button to its table, and the table to its coverage line.
  const id = useId();
  const { rows, knownDays } = ranking;
  const things = label.toLowerCase();
  // Full coverage drops the coverage line, and describedBy with it, which would otherwise point to
  // an id that isn't on the page.
  const isCovered = knownDays >= days;
  return (
    <div>
      <Table
        id={`${id}-table`}
        label={`${label} by organic sessions`}
        describedBy={isCovered ? undefined : `${id}-coverage`}
        columns={columnsOf(label, Math.max(1, ...rows.map(({ sessions }) => sessions)))}
        rows={isExpanded ? rows : rows.slice(0, PREVIEW_ROWS)}
        rowKey={({ key }) => key}
        complete={isCovered}
        instead={
          knownDays > 0 ? 'No organic sessions on the reported days.' : 'No complete days for this breakdown.'
        }
      />
      {!isCovered && (
        <p id={`${id}-coverage`} className="small muted">
          {coverageText(label, ranking, days)}
        </p>
      )}
      {rows.length > PREVIEW_ROWS && (
        <LinkButton
          data-offline-ok=""
          aria-expanded={isExpanded}
          aria-controls={`${id}-table`}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {isExpanded ? <ChevronUp /> : <ChevronDown />}
          {isExpanded ? `Show fewer ${things}` : `Show top ${rows.length} ${things}`}
        </LinkButton>
      )}
    </div>
  );
}

/**
 * With 25 known days of 28 and 2 truncated ones, Sources gives “Sources cover 25 of 28 days.
 * Excluded 2 incomplete days.” The second sentence, with the space before it, is left out when
 * nothing was truncated.
 */
function coverageText(
  label: string,
  { knownDays, truncatedDays }: Pick<TrafficRanking, 'knownDays' | 'truncatedDays'>,
  days: number,
): string {
  const excluded = truncatedDays > 0 ? ` Excluded ${plural(truncatedDays, 'incomplete day')}.` : '';
  return `${label} cover ${formatInt(knownDays)} of ${plural(days, 'day')}.${excluded}`;
}

/**
 * `mostSessions` is taken from all rows, not just the visible ones, so bars keep their length when
 * the list unfolds. It is at least 1, which keeps a list of zeros from dividing by zero.
 */
function columnsOf(label: string, mostSessions: number): Column<TrafficRow>[] {
  return [
    {
      id: 'key',
      heading: label,
      // The outer bar is the row's share of the largest one, the inner bar the engaged part of the
      // row. If the largest has 200 sessions, a row with 50, of which 30 engaged, is 25% wide and
      // filled to 60%. The bars are hidden from screen readers because the columns beside them
      // give the same figures.
      cell: ({ key, sessions, engagedSessions }) => (
        <span className={styles.place}>
          <bdi>{key}</bdi>
          <span aria-hidden="true" style={{ width: `${(sessions / mostSessions) * 100}%` }}>
            <i style={{ width: sessions > 0 ? `${(engagedSessions / sessions) * 100}%` : 0 }} />
          </span>
        </span>
      ),
    },
    {
      id: 'sessions',
      heading: 'Sessions',
      width: 84,
      figure: true,
      cell: ({ sessions }) => formatInt(sessions),
    },
    {
      id: 'engaged',
      heading: 'Engaged',
      width: 84,
      figure: true,
      cell: ({ engagedSessions }) => formatInt(engagedSessions),
    },
    {
      id: 'rate',
      heading: (
        <>
          <span className="unseen">Engagement </span>Rate
        </>
      ),
      width: 68,
      figure: true,
      // 30 engaged of 50 sessions gives “60.0%”. Without sessions there is no rate, so a reason
      // stands there in place of NaN.
      cell: ({ sessions, engagedSessions }) =>
        sessions > 0 ? (
          `${((engagedSessions / sessions) * 100).toFixed(1)}%`
        ) : (
          <NullValue reason="No sessions to calculate a rate" />
        ),
    },
  ];
}
