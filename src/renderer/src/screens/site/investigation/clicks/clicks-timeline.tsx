/*
 * Shows the clicks of both periods as a chart with a slider over it, a caption on top and a
 * summary of each period below. The day under inspection is the only state kept here: the slider
 * sets it, and the caption, the slider's spoken text and the chart's cursor all follow from it.
 * Clicks that are null stay apart from zero throughout, and incomplete periods are marked.
 */
import { useState } from 'react';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import type { SearchPeriod } from '#shared/search/search-changes.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { Figure } from '../../../../components/pieces/figure.tsx';
import { DaySlider } from '../../history/day/day-slider.tsx';
import { type Compared, dates, signed, toneOf } from '../report-words.ts';
import styles from './clicks-timeline.module.css';
import { DailyClicks } from './daily-clicks.tsx';

/** Both periods as one row of days, and how much the later one lost. */
export function ClicksTimeline({ report }: { report: Compared }) {
  const { daily, days, previous, current, clicksChange, filterScope, stale } = report;
  // Null until a day is picked. The caption and the slider then stand on the last day, while the
  // chart gets null and draws no cursor.
  const [cursor, setCursor] = useState<number | null>(null);
  // The state can outlive a report with more days, so it is held within the row: a cursor of 60
  // with 56 days gives 55. An empty row gives -1, for which there is no day, and the caption's day
  // line and the plot are left out.
  const place = Math.min(cursor ?? daily.length - 1, daily.length - 1);
  const day = daily[place];
  // A day can have several releases, and all their titles are told.
  const releasedOn = (date: string) => report.releases.filter((release) => release.date === date);
  // Shared by the caption and the slider's value text, so what is seen and what is read out agree.
  const said = day && [
    day.clicks === null ? 'No reading' : plural(day.clicks, 'click'),
    ...releasedOn(day.date).map(({ title }) => title),
  ];

  return (
    <figure aria-label="Daily Google clicks and release dates" className={styles.timeline}>
      <figcaption>
        <p className="muted">
          Google clicks · {scopeLabel(filterScope)}
          {stale && <span className="caution"> · Older data</span>}
        </p>
        <p className={styles.answer}>
          <span className="unseen">Latest Google clicks · </span>
          <Figure complete={current.clicks !== null && current.knownDays === days}>
            {current.clicks === null ? 'No reading' : formatInt(current.clicks)}
          </Figure>
          <Change change={clicksChange} days={days} />
        </p>
        {day && said && (
          <p className={styles.day}>
            <span>
              <b className="strong">{formatCalendarDate(day.date)}</b> {said.join(' · ')}
            </span>
            {daily.some(({ clicks }) => clicks === null) && <span>× No reading</span>}
            {daily.some(({ date }) => releasedOn(date).length > 0) && (
              <span data-sign="release">Release</span>
            )}
          </p>
        )}
      </figcaption>
      {day && said && (
        <div className={styles.plot}>
          <DailyClicks report={report} cursor={cursor === null ? null : place} />
          <DaySlider
            label="Inspect daily Google clicks"
            valueText={[formatCalendarDate(day.date), ...said].join(' · ')}
            days={daily.length}
            shape="columns"
            cursor={{
              day: place,
              select: setCursor,
              // The day that was pointed at last stays.
              preview: (pointedAt) => pointedAt !== null && setCursor(pointedAt),
            }}
          />
        </div>
      )}
      <div className={styles.periods}>
        <Period name="Previous" period={previous} days={days} />
        <Period name="Latest" period={current} days={days} />
      </div>
    </figure>
  );
}

function Change({ change, days }: { change: number | null; days: number }) {
  // Null has to be caught before the other cases: it means that the periods cannot be compared,
  // which is different from a change of 0.
  if (change === null) return <b className="caution">Incomplete comparison</b>;
  if (change === 0) return <b>No change</b>;
  return (
    <b className={toneOf(change)}>
      {signed(change)} vs previous {days} days
    </b>
  );
}

function Period({ name, period, days }: { name: string; period: SearchPeriod; days: number }) {
  // A total can be present although days are missing. The count of reported days is therefore
  // checked on its own, and 26 of 28 is noted beside the clicks.
  const { clicks, knownDays } = period;
  return (
    <p>
      <b className="strong">
        {name} · {clicks === null ? 'No reading' : plural(clicks, 'click')}
      </b>{' '}
      <span className="muted">{dates(period)}</span>
      {knownDays !== days && (
        <span className="caution">
          {' '}
          {knownDays} of {days} days reported
        </span>
      )}
    </p>
  );
}
