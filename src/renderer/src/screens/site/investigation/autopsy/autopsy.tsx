/*
 * Shows the site-wide estimate of why search clicks fell. The report decides between three views:
 * a notice when it has no site estimate, the full breakdown when the state is a decline, and
 * otherwise just the next step. The breakdown joins a short headline, the average positions, the
 * factor bars and, where the report has it, a sentence on the days before the latest release.
 */
import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import { wholeOf } from '#shared/search/whose-figures.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { Section } from '../../../../components/pieces/section.tsx';
import { MethodNote } from '../../method-note.tsx';
import { type Compared, updateService } from '../report-words.ts';
import styles from './autopsy.module.css';
import { AveragePosition, FactorRows } from './factor-rows.tsx';
import { leadSignal } from './lead-signal.ts';

type SiteAutopsy = NonNullable<InvestigationDto['autopsy']>;

/** What the lost clicks were lost to, over all pages. */
export function Autopsy({ report }: { report: Compared }) {
  const { autopsy, pages, filterScope, previous, current } = report;
  // Page estimates can exist without a site estimate, so the notice looks through the pages before
  // it says that both are lacking.
  if (!autopsy) {
    return (
      <Section title="Search Autopsy unavailable" aria-label="Search Autopsy">
        <p>
          {pages.some((page) => page.autopsy)
            ? 'This report has no site estimates.'
            : 'This report has no site or page estimates.'}{' '}
          {updateService}
        </p>
      </Section>
    );
  }
  // The headline, bars and method note depend on a decline. Other states share the section's title
  // and scope, but show only the text that came with the estimate.
  return (
    <Section
      title="Search Autopsy"
      note={`${wholeOf(report)} · ${scopeLabel(filterScope)}`}
      aria-label="Search Autopsy"
    >
      {autopsy.state === 'decline' ? (
        <>
          <p className={styles.lead}>
            <b>{leadSignal(autopsy)}</b>
            <AveragePosition previous={previous} current={current} />
          </p>
          <FactorRows autopsy={autopsy} />
          {autopsy.beforeLatestRelease && <p className="muted">{earlier(autopsy.beforeLatestRelease)}</p>}
          <MethodNote summary="How the click estimates work">
            <p>
              The impression estimate uses the change in impressions at the average of both click-through
              rates. The remaining change reflects the rate. A gain offsets a loss. With zero impressions, the
              rate is unknown.
            </p>
            <p>
              These estimates describe the numbers. Rankings, demand and the mix of searches can all change at
              once.
            </p>
            <p>{autopsy.next}</p>
          </MethodNote>
        </>
      ) : (
        <p>{autopsy.next}</p>
      )}
    </Section>
  );
}

/** Whether the clicks were falling before the latest release */
function earlier(before: NonNullable<SiteAutopsy['beforeLatestRelease']>): string {
  // Compares equally long openings of both periods: 120 clicks before and 90 now read as "already
  // down 30". The sign is told by the words, so the size is formatted without it.
  const { releaseDate, days, previousClicks, currentClicks } = before;
  const change = currentClicks - previousClicks;
  const size = formatInt(Math.abs(change));
  const movement = change < 0 ? `already down ${size}` : change > 0 ? `up ${size}` : 'unchanged';
  // A single day drops its number, so that the sentence reads "the first day of each period".
  const span = days === 1 ? 'day' : plural(days, 'day');
  return `Before the ${formatCalendarDate(releaseDate)} release, clicks were ${movement} when comparing the first ${span} of each period.`;
}
