/*
 * Draws two tables of background jobs, those still in hand and those lately finished, from one
 * jobs.list call, and lets the owner open a job's place or cancel it. The column objects built
 * inside JobsGroup are shared, so a change to one shows in both tables unless a table overrides
 * it. Live progress arrives separately as events and is joined to the listed jobs by id. A cancel
 * goes through useCancelJob, which asks first, then sends the request, tells the answer and
 * reloads the same call.
 */
import { useState } from 'react';
import type { JobListItem } from '#bridge/calls/jobs-calls.ts';
import { actorLabel } from '#shared/actor-label.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { jobHomeTarget } from '#shared/inbox/job-home-target.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { plural } from '../../../components/format/figures.ts';
import { useSectionFocus } from '../../../components/keyboard/use-section-focus.ts';
import { Button, LinkButton } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../components/pieces/table.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';
import { useOpenTarget } from '../../../navigation/open-target.ts';
import type { GroupProps } from '../group-components.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import styles from './jobs-group.module.css';
import {
  jobBadge,
  jobCancelState,
  jobCancelWording,
  jobLabel,
  jobOutcomeSentence,
  jobRowNames,
} from './jobs-text.ts';
import { ProgressCell } from './progress-cell.tsx';
import { SpendCell } from './spend-cell.tsx';
import { useLiveProgress } from './use-live-progress.ts';

const RECENT_JOBS = 50;
/** A large agency's weekly crawls soon come after a job that failed. */
const MOST_JOBS = 200;

/** What the service has in hand, and how its latest jobs ended. */
export function JobsGroup({ focus }: GroupProps) {
  // A focus on a single job may point at a row older than the usual 50, so the longer list is
  // asked for to have that row on screen. The test relies on the job's id coming last in the focus
  // text.
  const recentLimit = focus?.startsWith(inboxFocus.job('')) ? MOST_JOBS : RECENT_JOBS;
  const jobs = useCall('jobs.list', { recentLimit }, { invalidateDomains: ['runs'] });
  const sites = usePortfolio().data?.rows;
  const progress = useLiveProgress();
  const { cancel, cancelledId, dialog } = useCancelJob(jobs.reload);
  const openTarget = useOpenTarget();
  const sectionFocus = useSectionFocus();
  // Until the call has data both lists are empty, and the tables show the text that instead gives
  // them.
  const { active = [], recent = [] } = jobs.data ?? {};

  const siteOf = ({ siteUid }: JobListItem) => sites?.find(({ site_uid }) => site_uid === siteUid);
  function siteName(job: JobListItem): string {
    // The order matters: a null siteUid means the job covers all sites, not that its site is
    // unknown. The job's own slug helps out while the portfolio is still loading as well as when
    // the site is gone from it.
    if (job.siteUid === null) return 'All sites';
    return siteOf(job)?.name ?? job.siteSlug ?? 'A removed site';
  }

  // Each list is numbered on its own, so like jobs in different tables are not counted together.
  // If an id is in both lists, the name from recent wins, because later entries overwrite earlier
  // ones.
  const names = new Map([...jobRowNames(active, siteName), ...jobRowNames(recent, siteName)]);
  const rowName = (job: JobListItem) => names.get(job.id) ?? `${jobLabel(job)} job`;

  const job: Column<JobListItem> = {
    id: 'job',
    heading: 'Job',
    least: 140,
    // The try count appears from the second attempt on, so a waiting job with 0 attempts and a
    // first run with 1 show none.
    cell: (each) => (
      <>
        <b className="strong">{jobLabel(each)}</b>
        <p className="small muted">
          {siteName(each)} · started by {actorLabel(each.actor)}
          {each.attempts > 1 && ` · try ${each.attempts}`}
        </p>
      </>
    ),
  };
  const started: Column<JobListItem> = {
    id: 'started',
    heading: 'Started',
    width: 116,
    // A job that has not started has only its creation time to show, hence the word Queued in
    // front of it.
    cell: ({ startedAt, createdAt }) =>
      startedAt ? formatTimestamp(startedAt) : `Queued ${formatTimestamp(createdAt)}`,
  };
  const state: Column<JobListItem> = {
    id: 'state',
    heading: 'How it ended',
    least: 128,
    cell: (each) => (
      <>
        <StatusBadge {...jobBadge(each)} />
        <p className="small muted">{jobOutcomeSentence(each)}</p>
      </>
    ),
  };
  const spend: Column<JobListItem> = {
    id: 'spend',
    heading: 'Spend',
    figure: true,
    width: 100,
    cell: (each) => <SpendCell job={each} />,
  };
  const actions: Column<JobListItem> = {
    id: 'actions',
    heading: <span className="unseen">Actions</span>,
    figure: true,
    width: 96,
    // Open and Cancel are decided independently, and a reason can stand where Cancel is not
    // offered. While one cancel request runs, cancelledId disables the Cancel buttons of both
    // tables, but only the row with that id reads "Cancelling…".
    cell: (each) => {
      const { offered, reason } = jobCancelState(each);
      return (
        <div className={styles.actions}>
          {openTarget && (
            <LinkButton
              arrow
              data-offline-ok=""
              aria-label={`Open where the work of the ${rowName(each)} is`}
              // A removed site has no place of its own any more.
              onClick={() => openTarget(jobHomeTarget(each.kind, siteOf(each)?.site_uid ?? null))}
            >
              Open
            </LinkButton>
          )}
          {offered && (
            <Button
              size="small"
              aria-label={`Cancel the ${rowName(each)}`}
              disabled={cancelledId !== null && 'A job is being cancelled.'}
              onClick={() => cancel(each)}
            >
              {cancelledId === each.id ? 'Cancelling…' : 'Cancel'}
            </Button>
          )}
          {reason && <p className="small muted">{reason}</p>}
        </div>
      );
    },
  };

  const table = {
    density: 'tall',
    rowKey: ({ id }: JobListItem) => id,
    // Built by the same function as the prefix tested at the top of JobsGroup; the two must stay
    // in step for a focused job to match its row.
    rowProps: ({ id }: JobListItem) => ({ 'data-focus': inboxFocus.job(id) }),
  } as const;
  // Both tables hang on one call, so they share the failed and loading texts and differ only in
  // what a truly empty list says.
  const instead = (empty: string) =>
    emptyListText(jobs, 'The jobs could not be read.', 'Loading the jobs…', empty);
  return (
    <>
      <UnreadableNotices items={[{ what: 'the background jobs', query: jobs }]} />
      <Section level={3} title="Running and waiting" note="Updates as jobs move along." {...sectionFocus}>
        <Table
          {...table}
          label="Running and waiting jobs"
          rows={active}
          instead={instead('Nothing is running or waiting.')}
          columns={[
            job,
            started,
            {
              id: 'progress',
              heading: 'Progress',
              width: 114,
              // There is no live entry for a job that has told nothing since this screen opened;
              // the cell then uses the listed figures.
              cell: (each) => <ProgressCell job={each} live={progress.get(each.id)} />,
            },
            { ...state, heading: 'Where it is' },
            spend,
            actions,
          ]}
        />
      </Section>
      <Section
        level={3}
        title="Recently finished"
        note={recent.length > 0 && `The last ${plural(recent.length, 'job')}, newest first.`}
      >
        <Table
          {...table}
          label="Recently finished jobs"
          rows={recent}
          instead={instead('No job has finished yet.')}
          columns={[job, started, state, spend, actions]}
        />
      </Section>
      {dialog}
    </>
  );
}

/** Cancels one job at a time, once the owner knows what is lost. */
function useCancelJob(onCancelled: () => void) {
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const cancelling = useAct('Could not cancel the job.');
  // Keeps the last id even after the request has ended. The hook hands it out only while
  // cancelling is busy, so it needs no reset after success or failure.
  const [jobId, setJobId] = useState<string | null>(null);

  async function cancel(job: JobListItem) {
    const { title, lost, kept } = jobCancelWording(job);
    // Nothing is sent until the dialog is answered, and declining leaves the job and the list
    // untouched.
    const isMeant = await confirm({
      title,
      tone: 'caution',
      body: (
        <>
          <p>
            <b className="strong">Lost:</b> {lost}
          </p>
          <p>
            <b className="strong">Kept:</b> {kept}
          </p>
        </>
      ),
      confirmLabel: 'Cancel the job',
      cancelLabel: 'Let it run',
    });
    if (!isMeant) return;
    // The reload follows the answer so that the new list can show the job's changed state. If
    // invoke throws, neither the notice nor the reload is reached.
    await cancelling.run(async () => {
      setJobId(job.id);
      const { cancelled, message } = await invoke('jobs.cancel', { jobId: job.id });
      // An answer with cancelled false is not treated as an error: its message is still told, only
      // in the data tone, and the list is reloaded all the same.
      notices.tell(message, cancelled ? {} : { tone: 'data' });
      onCancelled();
    });
  }
  return { cancel, cancelledId: cancelling.isBusy ? jobId : null, dialog };
}
