/*
 * Lists the releases proposed from a site's git history and lets the owner scan again, accept,
 * dismiss or restore. Two calls feed it, the proposals and the dismissed inbox items, and joining
 * them by key splits the proposals into open and dismissed. The scan, dismissal, restoring and
 * acceptance all pass through one `run`, so they share one busy state and one place for notices.
 * After an act, the lists follow from the calls' invalidation domains; nothing is removed by hand.
 */
import { useState } from 'react';
import type { ReleaseProposal } from '#shared/daemon-registry/release-proposals.ts';
import { ignoreSecondClick } from '../../../../acts/ignore-second-click.ts';
import { NoticeBoard } from '../../../../acts/notice-board.tsx';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { NoticeBanners } from '../../../../components/pieces/notice-banners.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import type { LensProps } from '../../lenses.ts';
import { ProposalEntry } from './proposal-entry.tsx';
import styles from './release-proposals-panel.module.css';
import { ScanOutcome } from './scan-outcome.tsx';

/**
 * Given as the reason on the buttons while an act is running.
 */
const BUSY = 'The last change is still being made.';

/** The releases that the site's git history suggests. It tells by itself what came of its acts. */
export function ReleaseProposalsPanel({ siteUid }: LensProps) {
  // The content is a component of its own so that its notice and act hooks run beneath this board.
  return (
    <NoticeBoard>
      <Proposals siteUid={siteUid} />
    </NoticeBoard>
  );
}

function Proposals({ siteUid }: LensProps) {
  const { data, error } = useCall(
    'releases.proposals',
    { siteUid },
    { siteUid, invalidateDomains: ['timeline', 'triage'] },
  );
  // A dismissal is kept as an inbox item under the proposal's key, so it is looked up here rather
  // than read from the proposal.
  const dismissals = useCall(
    'inbox.list',
    { view: 'dismissed', siteUid, limit: 500 },
    { siteUid, invalidateDomains: ['triage'] },
  );
  const act = useAct('The proposals could not be changed.');
  const notices = useNotices();
  /** The proposal that is being accepted */
  const [acceptedKey, setAcceptedKey] = useState<string | null>(null);
  // The reason while busy, else false. It reaches each entry and its form, so a second act cannot
  // be started from there meanwhile.
  const disabled = act.isBusy && BUSY;

  /** Does it, and says so in the words it answers. */
  function run(work: () => Promise<string | null>) {
    // The previous act's message goes first, so it cannot be taken for the outcome of this one.
    notices.clear('notice');
    // The result is handed back because the accept form waits for it to know whether it may close.
    return act.run(async () => {
      const done = await work();
      // Work that answers null succeeds without a message.
      if (done) notices.tell(done);
    });
  }
  const scan = () =>
    run(async () => {
      const { scans } = await invoke('releases.scanGit', { siteUid });
      // The answer lists scans by site, so this site's own is picked out. If it is absent or its
      // outcome is not "ok", success is not announced; ScanOutcome explains a history that could
      // not be read.
      const wasRead = scans.find((each) => each.siteUid === siteUid)?.outcome === 'ok';
      return wasRead ? 'Read the git history.' : null;
    });
  const dismiss = (key: string) =>
    run(async () => {
      await invoke('inbox.dismiss', { key });
      return 'Dismissed. You can restore it below.';
    });
  const restore = (key: string) =>
    run(async () => {
      await invoke('inbox.restore', { key });
      return 'Restored to the Inbox.';
    });

  // Empty while the dismissals have no data, which is why the split below waits for `isKnown`.
  const dismissedKeys = new Set(dismissals.data?.items.map(({ key }) => key));
  const isDismissed = ({ proposalKey }: ReleaseProposal) => dismissedKeys.has(proposalKey);
  // Until the dismissed ones are known, any proposal might be one.
  const isKnown = data !== undefined && !(dismissals.loading && !dismissals.data);
  // Both lists stay empty until the split can be trusted, so a dismissed proposal does not flash
  // up as open. Should the dismissals stop loading without data, the set is empty and the
  // proposals all count as open.
  const open = isKnown ? data.proposals.filter((proposal) => !isDismissed(proposal)) : [];
  const dismissed = isKnown ? data.proposals.filter(isDismissed) : [];
  // It may have been dismissed, or logged elsewhere, with its form open.
  const accepted = open.find(({ proposalKey }) => proposalKey === acceptedKey);
  // Entries get the key of `accepted`, not the raw state: if the proposal being accepted leaves
  // the open list, its form goes and the other Accept buttons are released. Without open proposals
  // the text depends on the calls: "Reading…" until the split is known, then that none are
  // proposed, and nothing but the banner if the proposals failed to load and there is no earlier
  // data.
  return (
    <Section
      title="Releases From Git"
      aria-label="Releases proposed from git"
      actions={
        <Button size="small" disabled={disabled} onClick={scan}>
          Read history now
        </Button>
      }
    >
      <p className="small muted prose">
        Proposed from the commits on the deploy branch since your last logged release. Nothing is logged until
        you accept one. Pages are listed only where a changed page file maps to them for certain.
      </p>
      <div className={styles.body} onClickCapture={ignoreSecondClick}>
        <NoticeBanners unread={error && `Could not load the proposals: ${inWords(error)}`} />
        <ScanOutcome scan={data?.scans.find((each) => each.siteUid === siteUid)} />
        {open.length > 0 ? (
          <ol className={styles.proposals}>
            {open.map((proposal) => (
              <ProposalEntry
                key={proposal.proposalKey}
                proposal={proposal}
                disabled={disabled}
                acceptedKey={accepted?.proposalKey ?? null}
                onAccept={setAcceptedKey}
                onDismiss={() => dismiss(proposal.proposalKey)}
                run={run}
              />
            ))}
          </ol>
        ) : (
          !(error && !data) && (
            <p className="muted">{isKnown ? 'No releases are proposed right now.' : 'Reading…'}</p>
          )
        )}
        {dismissed.length > 0 && (
          <Disclosure className="small" summary={`${dismissed.length} dismissed`}>
            <ul className={styles.dismissed}>
              {dismissed.map(({ proposalKey, releaseDate, commits }) => (
                <li key={proposalKey}>
                  <span>
                    {formatCalendarDate(releaseDate)} · {commits.at(-1)?.subject ?? proposalKey}
                  </span>
                  <Button size="small" disabled={disabled} onClick={() => restore(proposalKey)}>
                    Restore
                  </Button>
                </li>
              ))}
            </ul>
          </Disclosure>
        )}
      </div>
    </Section>
  );
}
