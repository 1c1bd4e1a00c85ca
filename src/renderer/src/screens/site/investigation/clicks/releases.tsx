/*
 * Lists the releases of both periods and shows where a freeze applies. Each row leads to that
 * release on the site's timeline when navigation is available, and is plain content otherwise. The
 * chosen page only affects the notes on the rows: it does not filter the list.
 */
import { ChevronRight } from 'lucide-react';
import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { Section } from '../../../../components/pieces/section.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import { Locked } from '../../locked.tsx';
import { type DeclinedPage, freezeLabel } from '../report-words.ts';
import styles from './releases.module.css';

interface ReleasesProps {
  report: InvestigationDto;
  /**
   * Undefined when no page is chosen; then only releases of the whole site get a note.
   */
  page: DeclinedPage | undefined;
}

/** What was changed on the site in both periods, and what may not change now. */
export function Releases({ report, page }: ReleasesProps) {
  const { siteUid, releases, freeze } = report;
  const openTarget = useOpenTarget();
  // The focus carries the release's id, so the timeline can be opened at that release and not just
  // at its start.
  const open = (id: string) =>
    openTarget?.({ view: 'site', siteUid, lens: 'timeline', focus: inboxFocus.release(id) });
  // The freeze stands above the list only when no listed release is marked as frozen, since such a
  // row shows its own lock and the notice would appear twice. It also shows when the list is
  // empty.
  return (
    <Section title="Releases and freezes" aria-label="Release history">
      {freeze.active && !releases.some(({ frozen }) => frozen) && (
        <Locked>{freezeLabel(freeze.until)}</Locked>
      )}
      {releases.length === 0 ? (
        <p className="muted">No recorded releases in these periods.</p>
      ) : (
        <>
          <ul className={styles.releases}>
            {releases.map((release) => (
              <li key={release.id}>
                {openTarget ? (
                  <button
                    type="button"
                    data-offline-ok=""
                    {...tip('Open the release on the timeline')}
                    onClick={() => open(release.id)}
                  >
                    <Release release={release} page={page} />
                    <ChevronRight />
                  </button>
                ) : (
                  <Release release={release} page={page} />
                )}
              </li>
            ))}
          </ul>
          <p className="small muted">Timing alone cannot establish cause.</p>
        </>
      )}
    </Section>
  );
}

interface ReleaseProps {
  release: InvestigationDto['releases'][number];
  page: DeclinedPage | undefined;
}

function Release({ release, page }: ReleaseProps) {
  const { date, title, frozen, until, wholeSite, pages } = release;
  // A release of the whole site concerns any page, so it needs no chosen page and its wording
  // wins. Otherwise the page's key must be among the release's pages.
  const isRelated = wholeSite || (page !== undefined && pages.includes(page.key));
  return (
    <>
      <time dateTime={date}>{formatCalendarDate(date)}</time>
      <span>
        <b>{title}</b>
        {frozen && <Locked>{freezeLabel(until)}</Locked>}
        {isRelated && (
          <span className="small muted">{wholeSite ? 'Whole site' : 'Includes selected page'}</span>
        )}
      </span>
    </>
  );
}
