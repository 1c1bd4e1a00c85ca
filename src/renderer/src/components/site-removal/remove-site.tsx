/*
 * Shows the removal plan of a site, gathers the owner's consent and runs the deletion as a job.
 * The plan decides whether the button is open: blocking jobs and published copies the app cannot
 * take down both hold it back. After the typed confirmation the job is followed to its end, its
 * progress labels are shown on the way, and the parent is told the outcome. When the run does not
 * succeed, the plan is asked for again.
 */
import { useState } from 'react';
import type { SitePurgePlan } from '#bridge/calls/sites-calls.ts';
import { useAct } from '../../acts/use-act.ts';
import { useIsShown } from '../../acts/use-is-shown.ts';
import { invoke } from '../../bridge/invoke.ts';
import { followJob } from '../../jobs/follow-job.ts';
import { jobProblem } from '../../jobs/job-words.ts';
import { nullText } from '../format/figures.ts';
import { Banner } from '../pieces/banner.tsx';
import { Button } from '../pieces/button.tsx';
import { Checkbox } from '../pieces/toggle.tsx';
import { useConfirm } from '../pieces/use-confirm.tsx';
import { blockedBy, recordsIn, removedWords } from './removal-words.ts';
import styles from './remove-site-card.module.css';

interface RemoveSiteProps {
  plan: SitePurgePlan;
  isChecking: boolean;
  /** A copy was saved here before. */
  hasExported: boolean;
  onCheck: () => void;
  onStart?: (() => void) | undefined;
  onRemoved: (summary: string) => void;
}

/** Shows what a removal takes and what it leaves, and carries it out once the owner has typed the site's name. */
export function RemoveSite({ plan, isChecking, hasExported, onCheck, onStart, onRemoved }: RemoveSiteProps) {
  const { siteUid, name, publishedCopies, blockingJobs, cannotReach } = plan;
  const { confirm, dialog } = useConfirm();
  // The key carries the site's uid, so the act is tied to this one site's removal and not to
  // removals in general.
  const removal = useAct('Removing the site failed.', { on: `removal of ${siteUid}` });
  const [progress, setProgress] = useState<string | null>(null);
  const [areLinksRemoved, setLinksRemoved] = useState(false);
  const isShown = useIsShown();

  // Copies the app can remove itself need nothing from the owner, so the checkbox and the
  // readiness rule look at the rest alone.
  const manualCopies = publishedCopies.filter(({ removableByApp }) => !removableByApp);
  // With no blocking jobs and two published copies, one of them removable by the app, one manual
  // copy is left and the button waits for the tick. With both removable, no tick is asked for.
  const isReady = blockingJobs.length === 0 && (manualCopies.length === 0 || areLinksRemoved);

  async function remove() {
    // The dialog names what goes, what stays out of reach and whether a copy was saved, because
    // this is the last step before data is deleted. The phrase to type is the site's name.
    const isMeant = await confirm({
      title: `Remove ${name} for good?`,
      body: (
        <>
          <p>
            Deletes {recordsIn(plan)}, and {name}’s evidence files, report files, work folders and log lines.
            {hasExported ? ' The export you saved is kept.' : ' You have not exported it in this session.'}
          </p>
          {cannotReach.length > 0 && <p>Not reached: {cannotReach.join(' ')}</p>}
        </>
      ),
      irreversible: 'The site and its history cannot be brought back, except from a backup made before now.',
      confirmLabel: `Remove ${name}`,
      typed: { phrase: name, label: 'To confirm, type the site’s name:' },
    });
    // Leaving the dialog without confirming ends here, before anything is sent and before onStart
    // has run.
    if (!isMeant) return;
    const isRemoved = await removal.run(async () => {
      // Called before the request goes out, so the parent learns of the start without waiting for
      // the job.
      onStart?.();
      // The request carries the plan's own confirmPhrase, not the text typed in the dialog.
      // linksRemovedByOwner is sent just when manual copies exist; otherwise the spread of false
      // adds no key.
      const { job } = await invoke('sites.delete', {
        siteUid,
        confirm: plan.confirmPhrase,
        ...(manualCopies.length > 0 && { linksRemovedByOwner: areLinksRemoved }),
      });
      const ended = await followJob(job.id, (state) => setProgress(state.progress.label));
      // Cleared before the outcome is judged, so a job that ended with a problem does not leave
      // its last step on screen.
      setProgress(null);
      const problem = jobProblem(ended);
      if (problem) throw new Error(`${name} was not fully removed. ${problem}`);
      // Read from the ref after the long wait, so it tells whether the view is shown now and not
      // whether it was at the click. A view that has gone makes no announcement.
      if (isShown.current) onRemoved(removedWords(plan, ended));
    });
    // A removal that failed may have got part of the way, so the plan on screen may no longer hold
    // and is asked for afresh.
    if (!isRemoved) onCheck();
  }
  return (
    <>
      {plan.inProgress && (
        <Banner tone="warn">
          A removal of this site started and has not finished. It is hidden until it does; removing it again
          carries on from where it stopped.
        </Banner>
      )}
      <div className={styles.plan}>
        <section>
          <h4 className="strong">Removing {name}</h4>
          <ul>
            <li>
              Deletes {recordsIn(plan)}, and the site's own evidence files, report files, work folders and log
              lines.
            </li>
            {plan.spendRowsToAnonymise > 0 && (
              <li>
                {plan.spendRowsToAnonymise} paid-spend records (US$) keep their amounts so the totals stay
                right, but no longer say which site they were for.
              </li>
            )}
            {publishedCopies.map(({ reportId, url, target, removableByApp }) => (
              <li key={`${reportId} ${url}`}>
                Published report {nullText(url)} ({nullText(target)}):{' '}
                {removableByApp
                  ? 'the app takes it down first.'
                  : 'the app cannot take it down; remove it at the host.'}
              </li>
            ))}
          </ul>
        </section>
        <section>
          <h4 className="strong">What removing it cannot reach</h4>
          <ul>
            {cannotReach.map((sentence) => (
              <li key={sentence}>{sentence}</li>
            ))}
          </ul>
        </section>
      </div>
      {blockingJobs.length > 0 && <Banner tone="warn">{blockedBy(blockingJobs)}</Banner>}
      {manualCopies.length > 0 && (
        <Checkbox
          label={`I have taken down the published ${manualCopies.length > 1 ? 'copies' : 'copy'} the app cannot remove.`}
          checked={areLinksRemoved}
          onChange={setLinksRemoved}
        />
      )}
      <footer className={styles.foot}>
        <Button
          look="danger"
          disabled={removal.isBusy ? 'The site is being removed.' : !isReady}
          onClick={remove}
        >
          <span className="clip">{removal.isBusy ? 'Removing…' : `Remove ${name} for good…`}</span>
        </Button>
        <Button
          disabled={
            (isChecking && 'It is being checked.') || (removal.isBusy && 'The site is being removed.')
          }
          onClick={onCheck}
        >
          Check again
        </Button>
        {progress && (
          <p role="status" className="muted">
            {progress}
          </p>
        )}
      </footer>
      {dialog}
    </>
  );
}
