/*
 * Feeds the timeline chart with invented days, releases, notes and alerts that are the same on
 * every run. The chosen range lives in state here: it sets how many days are generated, and the
 * chart reports a new choice back through onRangeChange. All dates hang on two fixed days, the
 * last one with final data and today, so the series ends in days whose search figures are still
 * unknown. The chart test expects exact figures from the formula, so a change to it changes what
 * is read aloud.
 */
import { useMemo, useState } from 'react';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import type { DailyTimelinePoint, TimelineRange } from '#bridge/records/site-timeline.ts';
import { addDays } from '#shared/calendar-day.ts';
import { FlightRecorderChart } from '#window/components/timeline/flight-recorder-chart.tsx';

const FINAL = '2026-12-06';
const TODAY = '2026-12-08';
/**
 * The count includes the two days after the last final one: 28d needs 30 days, from 9 Nov to 8
 * Dec, to show 28 final ones.
 */
const DAYS: Readonly<Record<TimelineRange, number>> = { '28d': 30, '90d': 92, '16m': 487, all: 700 };

const release: ReleaseCard = {
  id: 1,
  site_uid: 'tidewell',
  release_date: '2026-11-24',
  label: 'Hot water prices',
  commit_sha: '19f20d7',
  detection_source: 'manual',
  issues: [],
  affected_prefixes: ['/hot-water'],
  post_crawl_read_date: '2026-12-11',
  freeze_active: true,
  frozen: true,
  verdict: null,
  verdict_signed_at: null,
  notes: null,
  metrics: null,
};
/**
 * One release still frozen and without metrics, then a rise, a fall and a change of exactly zero.
 */
const RELEASES: ReleaseCard[] = [
  release,
  measured(2, '2026-11-05', 'Emergency page rewrite', 17.8),
  measured(3, '2026-10-13', 'New header and call button', -13.4),
  measured(4, '2026-09-24', 'Suburb pages for Belmont, Rivervale and Kewdale', 0),
];
const ALERTS = [
  { event: 'opened', at: '2026-10-20T03:00:00Z', kind: 'site_down', summary: 'The site did not answer.' },
  { event: 'recovered', at: '2026-10-20T06:10:00Z', kind: 'site_down', summary: 'It answers again.' },
];
/**
 * Both notes fall on the same day, so the chart has to place two at one point. Only the first,
 * with id 0, is visible to the client.
 */
const NOTES = ['First week of the radio spots', 'New prices on all vans'].map((text, id) => ({
  id,
  siteUid: 'tidewell',
  date: '2026-11-12',
  text,
  clientVisible: id === 0,
  createdBy: 'owner',
  createdAt: '2026-11-12T02:00:00Z',
  updatedAt: '2026-11-12T02:00:00Z',
}));

/** The chart of a site's timeline, with all that it can show. */
export function ChartPieces() {
  const [range, setRange] = useState<TimelineRange>('90d');
  // Kept until the range changes, so that other renders hand the chart the same array.
  const series = useMemo(() => sampleDays(DAYS[range]), [range]);
  return (
    <FlightRecorderChart
      series={series}
      releases={RELEASES}
      contentPins={[]}
      annotations={NOTES}
      alertEvents={ALERTS}
      range={range}
      onRangeChange={setRange}
      finalDataDate={FINAL}
      asOfDate={TODAY}
      filterScope="country:aus"
    />
  );
}

function sampleDays(count: number): DailyTimelinePoint[] {
  return Array.from({ length: count }, (_, index) => {
    const date = addDays(TODAY, index + 1 - count);
    // Counts back from today, which is 1, so a date has the same clicks in every range.
    const number = count - index;
    const weekday = new Date(date).getUTCDay() % 6 === 0 ? 0.7 : 1;
    // For 6 Dec, a Sunday, number is 3: (46 − 0.25 − 7.41) × 0.7 is about 26.8, rounded to 27, and
    // 20 more make 47 clicks. Its sessions are 47 × 0.65, rounded to 31.
    const clicks = Math.round((46 - number / 12 + 8 * Math.sin(number * 1.7)) * weekday) + 20;
    // Dates in this form sort as text in calendar order, so a plain comparison is enough.
    const isFinal = date <= FINAL;
    return {
      date,
      gscClicks: isFinal ? clicks + 9 : null,
      gscNonBrandClicks: isFinal ? clicks : null,
      gscImpressions: isFinal ? clicks * 23 : null,
      gscPosition: isFinal ? 8.4 - index / count : null,
      // The measuring code was missing for a day.
      ga4OrganicSessions: date === '2026-09-29' || date === TODAY ? null : Math.round(clicks * 0.65),
      ga4RawEvents: null,
    };
  });
}

/**
 * Copies the frozen release, lifts the freeze and gives it a change in clicks as its one metric.
 * The cast hides that the other metrics are absent.
 */
function measured(id: number, release_date: string, label: string, clicksDeltaPct: number): ReleaseCard {
  const metrics = { clicksDeltaPct } as ReleaseCard['metrics'];
  return { ...release, id, release_date, label, freeze_active: false, frozen: false, metrics };
}
