/*
 * Shows how one site's snapshot stands, the home page checks it led to, and the buttons that fit.
 * The job comes from useLatestSnapshot, and the home checks are enabled only once that job has
 * settled. Both then go into hasResult, which decides whether the checks may be shown, and into
 * snapshotStatus, which words the status line. Starting a snapshot is left to the parent through
 * onStart.
 */
import { useEffect, useRef } from 'react';
import type { AppJob } from '#bridge/records/app-job.ts';
import { Button } from '../../../components/pieces/button.tsx';
import type { Guide } from '../use-guide.ts';
import { AwaitedChecks, HomeChecks } from './home-checks.tsx';
import styles from './snapshot.module.css';
import { hasResult, snapshotStatus } from './snapshot-status.ts';
import { useHomeChecks } from './use-home-checks.ts';
import { useLatestSnapshot } from './use-latest-snapshot.ts';
import { WaysOn } from './ways-on.tsx';

interface SnapshotProps {
  site: { site_uid: string; name: string; domain: string };
  /** It was added here just now. */
  isNew: boolean;
  /** What was asked for here. */
  requested: AppJob | null;
  isStarting: boolean;
  onStart: () => void;
  guide: Guide;
}

/** How the latest free check of a site went, and where to go from there. */
export function Snapshot({ site, isNew, requested, isStarting, onStart, guide }: SnapshotProps) {
  const { openSetting } = guide;
  const { job, isUnreadable, isLooking, reload } = useLatestSnapshot(site.site_uid, requested);
  // No job at all counts as settled, so a site without a snapshot still gets its earlier checks
  // and a start button. When the status can't be read, this is false and isUnderWay is false too,
  // which leaves the refresh button and the ways on.
  const isSettled = !isStarting && !isLooking && !isUnreadable && (job === null || job.terminal);
  const home = useHomeChecks(site.site_uid, isSettled);
  const { checks, isReading, hasEvidence, isWrong, seenAt } = home;
  // Without a job, evidence from other checks is enough. With one, hasResult decides: a job that
  // ended at 10:00 without succeeding hides the checks, unless the home page was last seen later,
  // say at 10:05.
  const showsChecks = isSettled && (job ? hasResult(job, home) : hasEvidence);
  const { line, problem, isUnderWay } = snapshotStatus({
    job,
    isUnreadable,
    isLooking,
    isStarting,
    hasEvidence,
    seenAt,
  });

  const heading = useRef<HTMLHeadingElement>(null);
  // Moves the focus to the name of a site just added, so that keyboard and screen reader users
  // land here. It works because the heading has a tabIndex of -1, and it depends on isNew alone so
  // that later renders don't take the focus back.
  useEffect(() => {
    if (isNew) heading.current?.focus({ preventScroll: true });
  }, [isNew]);

  return (
    <section aria-label={`First check of ${site.name}`} className={styles.snapshot}>
      <h3 ref={heading} tabIndex={-1} className="title">
        {site.name}
      </h3>
      <p className="muted">{site.domain}</p>
      <div role="status" className={styles.status} data-warns={problem || isUnreadable ? '' : undefined}>
        {isUnderWay && <span />}
        <p>
          <b className="strong">{line}</b>{' '}
          {isUnderWay && 'You can leave this step. Return to First site to see the result.'}
          {problem && !isUnderWay && 'Open the Inbox for details, or retry this free check.'}
        </p>
      </div>
      {(isUnderWay || (showsChecks && isReading)) && <AwaitedChecks />}
      {showsChecks && isReading && (
        <p role="status" className="unseen">
          Reading the latest checks…
        </p>
      )}
      {showsChecks && !isReading && (checks ? <HomeChecks checks={checks} /> : <UnreadChecks />)}
      <div className={styles.ways}>
        {isUnreadable && !isStarting && <Button onClick={reload}>Refresh status</Button>}
        {isSettled && (job === null || problem || isWrong) && (
          <Button look={hasEvidence ? undefined : 'primary'} disabled={!guide.canCheck} onClick={onStart}>
            {problem ? 'Retry snapshot' : hasEvidence ? 'Check again' : 'Take the first snapshot'}
          </Button>
        )}
        {showsChecks && home.isUnreachable && openSetting && (
          <Button onClick={() => openSetting(site.site_uid, 'url')}>Correct the address</Button>
        )}
        {!isStarting && (
          <WaysOn
            site={site}
            guide={guide}
            hasChecks={showsChecks}
            hasMore={job !== null || hasEvidence || isUnreadable}
            isMainWay={!problem && !isUnderWay}
          />
        )}
      </div>
    </section>
  );
}

/**
 * Stands in when reading has ended but checks is still null. An empty list doesn't come here: it
 * is truthy and goes to HomeChecks, which has its own words for it.
 */
function UnreadChecks() {
  return <p>Home page results are unavailable. Open the site timeline to check the history.</p>;
}
