/*
 * Sets out one page change in full: what each check found, the links that differ, the search
 * figures and the release it belongs to. The change holds the findings, while the report around it
 * gives the site and the time zone. The path a release would name is worked out once and handed to
 * both the button and the hint, which read the same shared draft and so agree on when a release
 * can be started here.
 */
import { GitCommitHorizontal } from 'lucide-react';
import type { PageChange, PageChanges } from '#shared/history/page-changes.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { formatCalendarDate, formatTimestamp } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { useReleases } from '../../../../components/site/site-queries.ts';
import { revealFocus } from '../../../../navigation/reveal-focus.ts';
import { type ChangedPage, useReleaseDraft } from '../releases/release-draft.ts';
import { canSeedRelease, FIELD_LABELS, releasedPage, variantLabel } from './change-lists.ts';
import { LinkEvidence } from './link-evidence.tsx';
import { Observed } from './observed.tsx';
import styles from './page-changes.module.css';
import { SearchEvidence } from './search-evidence.tsx';

interface ComparisonProps {
  change: PageChange;
  report: PageChanges;
  /** It is from before the service went away. */
  isSaved: boolean;
}

/** One page as two checks found it, and how it did in search before and after. */
export function Comparison({ change, report, isSaved }: ComparisonProps) {
  const { url, queryOmitted, fields, links, release } = change;
  // Not always the path of the change itself: where the change has a newPage, that is the one a
  // release would name.
  const released = releasedPage(change);
  // Both checks are told in the report's time zone, not in that of the computer.
  const instant = (at: string) => formatTimestamp(at, { timeZone: report.timeZone });
  return (
    <section aria-label="Selected change" className={styles.comparison}>
      <header>
        <h3>
          <bdi>{url}</bdi>
        </h3>
        <ReleaseButton release={release} released={released} siteUid={report.siteUid} isSaved={isSaved} />
      </header>
      {queryOmitted && <p className="small muted">{variantLabel(change)} · URL parameters hidden</p>}
      {release && (
        <p className={styles.release}>
          <GitCommitHorizontal />
          {formatCalendarDate(release.date)} · {release.title}
        </p>
      )}
      {!release && <ManualHint path={released.path} />}
      <p className={styles.checks}>
        <span>Previous check · {instant(change.previousObservedAt)}</span>
        <span>Detected · {instant(change.observedAt)}</span>
      </p>
      <dl className={styles.fields}>
        {fields.map((field) => (
          <div key={field}>
            <dt>{FIELD_LABELS[field]}</dt>
            <dd>
              <span className="unseen">Before </span>
              <Observed change={change} field={field} side="before" />
            </dd>
            <dd>
              <span className="unseen">After </span>
              <Observed change={change} field={field} side="after" />
            </dd>
          </div>
        ))}
      </dl>
      {fields.includes('links') && links && <LinkEvidence links={links} />}
      <SearchEvidence change={change} report={report} />
    </section>
  );
}

interface ReleaseButtonProps {
  release: PageChange['release'];
  released: ChangedPage;
  siteUid: string;
  isSaved: boolean;
}

/** Leads to the release that the change belongs to, or to the form that logs one. */
function ReleaseButton({ release, released, siteUid, isSaved }: ReleaseButtonProps) {
  // Empty until the releases are read, so a change with a release has no button at first.
  const releases = useReleases(siteUid).data?.releases ?? [];
  const { draft, draftFrom } = useReleaseDraft();
  if (release) {
    // The list's ids are turned into text, as the change holds its release's id as a string: 4 in
    // the list matches '4' in the change. A release that isn't in the list gets no button, for
    // there would be no entry to lead to.
    const isListed = releases.some(({ id }) => String(id) === release.id);
    return (
      isListed && (
        <Button size="small" arrow onClick={() => revealFocus(inboxFocus.release(release.id))}>
          View release
        </Button>
      )
    );
  }
  // An open draft keeps the button whatever the path is like, because it then leads to that draft.
  // Without one, a path such as /a,b gives no button, since the comma would split it in two.
  if (!draft && !canSeedRelease(released.path)) return null;
  return (
    <Button
      size="small"
      arrow
      disabled={isSaved && 'A release can be logged once the background service is back.'}
      onClick={() => draftFrom(released)}
    >
      {draft ? 'Go to open draft' : 'Draft release'}
    </Button>
  );
}

/**
 * Takes over just where ReleaseButton shows nothing for a change without a release: no draft is
 * open and the path can't start one. The two conditions have to change together.
 */
function ManualHint({ path }: { path: string }) {
  const { draft } = useReleaseDraft();
  if (draft || canSeedRelease(path)) return null;
  return <p className="small muted">Use Log Release to review the path manually.</p>;
}
