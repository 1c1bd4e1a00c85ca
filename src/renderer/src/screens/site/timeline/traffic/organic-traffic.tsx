/*
 * Fetches a site's GA4 traffic for the days on the timeline chart and draws it as a section. Two
 * calls run one after the other: the timeline gives the number of days and the end date, and that
 * enables the call for the traffic. useTraffic folds both into one answer, from which
 * OrganicTraffic picks a banner, an offline line, a skeleton or the figures. A linked property
 * leads to Rankings, one that isn't linked to NotLinked.
 */
import type { OrganicTraffic as Traffic } from '#shared/briefing/organic-traffic.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { type CallAnswer, useCall } from '../../../../bridge/use-call.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { Skeleton } from '../../../../components/pieces/skeleton.tsx';
import { UnreadBanner } from '../../../../components/pieces/unread-banner.tsx';
import { useUsualHeight } from '../../../../components/pieces/use-usual-height.ts';
import { useTimeline } from '../../../../components/site/site-queries.ts';
import { WhoseFigures } from '../../../../components/site/whose-figures.tsx';
import type { LensProps } from '../../lenses.ts';
import { useWorkspace } from '../../workspace.ts';
import styles from './organic-traffic.module.css';
import { Ranking } from './ranking.tsx';

/**
 * Sent as the limit of the call. Ranking shows five rows until it is unfolded, so this has to stay
 * above five for unfolding to be of use.
 */
const MOST_ROWS = 10;

/** Where the organic visits of the chart's days came from, and where they landed. */
export function OrganicTraffic({ siteUid }: LensProps) {
  const { range } = useWorkspace().kept;
  const { data, error, reload, stale, loading } = useTraffic(siteUid);
  // Testing for undefined here also narrows `data` wherever isLinked is tested, so the note and
  // the actions can read its fields without a check of their own.
  const isLinked = data !== undefined && data.state !== 'not_linked';
  // True only while there is nothing else to show. Figures at hand, an error or the offline line
  // keep the skeleton away, so a reload doesn't wipe out what can already be read.
  const isWaiting = loading && !data && !error && !stale;
  const place = useUsualHeight('organic traffic', 320, !isWaiting);
  return (
    <Section
      title="Organic search traffic"
      aria-label="Organic search traffic"
      aria-busy={isWaiting}
      note={isLinked && `GA4 · ${formatCalendarDate(data.startDate)} – ${formatCalendarDate(data.endDate)}`}
      actions={isLinked && <Sessions {...data} />}
    >
      <div className={styles.body} {...place}>
        {error && (
          <UnreadBanner retry="Try again" onRetry={reload}>
            Could not load organic traffic. {inWords(error)}
          </UnreadBanner>
        )}
        {stale && (
          <p className="muted">
            {data ? 'Offline. Showing the last saved figures.' : 'Reconnect to load organic traffic.'}
          </p>
        )}
        {isWaiting && (
          <>
            <p role="status" className="muted">
              Loading organic traffic…
            </p>
            <Skeleton />
          </>
        )}
        {!(data || error || stale || isWaiting) && (
          <p className="muted">Traffic details are unavailable for this range.</p>
        )}
        {data && (isLinked ? <Rankings key={range} traffic={data} /> : <NotLinked {...data} />)}
      </div>
    </Section>
  );
}

/** For the days that the chart shows. Until those are known it is they that are waited for, or that failed. */
function useTraffic(siteUid: string): Omit<CallAnswer<Traffic>, 'show'> {
  const timeline = useTimeline(siteUid, useWorkspace().kept.range);
  // Zero while the timeline is unknown, and also when its series is empty. Both keep the call
  // below disabled.
  const days = timeline.data?.dailySeries.length ?? 0;
  // The period is given by its length and its last day: 28 entries in the series ask for the 28
  // days up to the timeline's endDate. That key is left out, not set to undefined, until the
  // timeline is known.
  const traffic = useCall(
    'site.organicTraffic',
    { siteUid, days, limit: MOST_ROWS, ...(timeline.data && { endDate: timeline.data.endDate }) },
    { enabled: days > 0, siteUid, invalidateDomains: ['timeline', 'runs', 'sites'] },
  );
  // Error and reload are taken from the same call, so that “Try again” repeats the one that
  // failed. Without timeline data the traffic call can't run, and reloading it would not help.
  const { error, reload } = timeline.data ? traffic : timeline;
  // Either call being stale or loading marks the whole answer so. Figures that have loaded are
  // therefore still called offline once the timeline is stale.
  return {
    ...(traffic.data && { data: traffic.data }),
    ...(error && { error }),
    reload,
    stale: timeline.stale || traffic.stale,
    loading: timeline.loading || traffic.loading,
  };
}

/**
 * Null is a total that isn't known, and shows nothing. Zero is a real count and is shown, with the
 * number of days it rests on.
 */
function Sessions({ organicSessions, knownDays, days }: Traffic) {
  if (organicSessions === null) return null;
  return (
    <span className="muted num">
      <b className="strong">{formatInt(organicSessions)}</b> {organicSessions === 1 ? 'session' : 'sessions'}{' '}
      · {formatInt(knownDays)} of {plural(days, 'day')}
    </span>
  );
}

/**
 * The first caveat, if there is one, takes the place of the standard sentence; further ones are
 * not shown in this state.
 */
function NotLinked({ caveats }: Traffic) {
  const { onOpenSiteSettings } = useWorkspace();
  return (
    <>
      <p>{caveats[0] ?? 'Link a Google Analytics 4 property to see search sources and landing pages.'}</p>
      <Button size="small" arrow data-offline-ok="" onClick={onOpenSiteSettings}>
        Site settings
      </Button>
    </>
  );
}

/**
 * Mounted with the range as its key, so another range starts it afresh and both lists are folded
 * up again.
 */
function Rankings({ traffic }: { traffic: Traffic }) {
  const { sources, landingPages, days, organicSessions, caveats } = traffic;
  // One row in either list is enough to draw both, and the empty one then gives its own reason
  // inside the table. With no rows at all, a total of 0 says that nothing was recorded, while null
  // or a positive total says that the breakdown is lacking.
  const hasLists = sources.rows.length + landingPages.rows.length > 0;
  return (
    <>
      <WhoseFigures {...traffic} />
      {hasLists ? (
        <>
          <div className={styles.rankings}>
            <Ranking label="Sources" ranking={sources} days={days} />
            <Ranking label="Landing pages" ranking={landingPages} days={days} />
          </div>
          <p className={styles.key}>
            <span>
              <i data-engaged="" />
              Engaged sessions
            </span>
            <span>
              <i />
              Other sessions
            </span>
            <span>Each list ranks traffic across all search engines.</span>
          </p>
        </>
      ) : (
        <p>
          {organicSessions === 0
            ? 'GA4 recorded no organic sessions on the reported days.'
            : 'No breakdown for these dates yet.'}
        </p>
      )}
      {caveats.map((caveat) => (
        <p key={caveat} role="note" className="small muted">
          {caveat}
        </p>
      ))}
    </>
  );
}
