/*
 * Shows an agent's dealings with one order and offers the acts that fit its state. One query feeds
 * the lease, the report, the open question and the event log. OwnerActs needs just the order, so
 * it stays within reach while that query is loading or has failed. Which acts appear hangs on the
 * order's status, on whether somebody holds the lease and on whether a question is open. The acts
 * go through `invoke` and set no state of the order here: what they change has to come back
 * through the props and the query.
 */
import { LockOpen, RefreshCw } from 'lucide-react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { formatTimestamp } from '../../../../components/format/dates.ts';
import { Answer } from '../../../../components/pieces/answer.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import { useUsualHeight } from '../../../../components/pieces/use-usual-height.ts';
import { WorkOrderAnswerForm } from '../../../../components/work-orders/work-order-answer-form.tsx';
import { useSubmission } from '../order-queries.ts';
import { FINISHED } from '../order-words.ts';
import { buildOutcomeBadge, EVENT_LABELS, eventText, shortCommit } from './agent-words.ts';
import { OwnerActs } from './owner-acts.tsx';
import { SubmissionReport } from './submission-report.tsx';
import styles from './work-order-agent-panel.module.css';

/**
 * Taken from the bridge's own call, so the lease and the events here follow its type.
 */
type Submission = BridgeResult<'workOrders.submission'>;

interface WorkOrderAgentPanelProps {
  workOrder: WorkOrderItem;
  /**
   * Handed down to both Lease and OwnerActs, which ask their questions through it.
   */
  confirm: Confirm;
}

/** What an agent has done with an order, what it asks, and what the owner can do about it. */
export function WorkOrderAgentPanel({ workOrder, confirm }: WorkOrderAgentPanelProps) {
  const { id, status } = workOrder;
  const query = useSubmission(workOrder);
  // Empty before the answer is there and also when nothing was handed in; either way the head has
  // no badge.
  const submission = query.data?.submission;
  // A finished order loses the answer form, the owner's acts and the button on its lease, while
  // the report and the event log can still be read.
  const isFinished = FINISHED.has(status);
  // An error settles the wait just as data does, so the last argument turns true with whichever
  // comes first.
  const place = useUsualHeight<HTMLElement>('agent work', 231, (query.data ?? query.error) !== undefined);
  return (
    <Section
      {...place}
      title="Agent work"
      aria-label="Agent work on this Work Order"
      note={submission && <StatusBadge {...buildOutcomeBadge(submission.build)} />}
    >
      <Answer
        query={query}
        unread="The agent's work could not be read"
        loading={<p className="muted">Loading the submission…</p>}
      >
        {(answer) => (
          <>
            <Lease workOrder={workOrder} lease={answer.lease} confirm={confirm} />
            {answer.submission ? (
              <SubmissionReport submission={answer.submission} order={workOrder}>
                {status === 'needs_input' && !openQuestion(answer) && <CheckAgain id={id} />}
              </SubmissionReport>
            ) : (
              <p className="muted">
                No submission yet.
                {status === 'ready' &&
                  ' Ask a coding agent to carry it out. You connect one in Settings › Agents and MCP.'}
              </p>
            )}
            {!isFinished && <OpenQuestion id={id} question={openQuestion(answer)} />}
          </>
        )}
      </Answer>
      {!isFinished && <OwnerActs workOrder={workOrder} confirm={confirm} />}
      {query.data && query.data.events.length > 0 && <EventLog events={query.data.events} />}
    </Section>
  );
}

/**
 * One button serves two cases: taking the lease from its holder, and making an order that nobody
 * holds ready again. With a lease it shows unless the order is finished; without one it shows at
 * `needs_input` and `pr_open`, so a `ready` order that nobody holds has none.
 */
function Lease({
  workOrder: { id, title, status },
  lease,
  confirm,
}: WorkOrderAgentPanelProps & Pick<Submission, 'lease'>) {
  const act = useAct('Could not release the lease.', { on: id });
  const notices = useNotices();
  // Matters for the wording when there is no lease. While somebody holds one, the question about
  // releasing it is asked at `pr_open` too.
  const hasPassed = status === 'pr_open';
  // Nobody has it, and nobody can claim it as it is.
  const isLeft = !lease && (status === 'needs_input' || hasPassed);

  // Lease and status are those of the render in which the button was pressed. The question and the
  // notice therefore speak of the same case, even if the lease changes while the dialog is open.
  async function release() {
    // There may be no lease at all, as this also runs for an order that was left. The title then
    // has to do without a name.
    const holder = lease?.holder;
    const isSure = await confirm(
      isLeft
        ? {
            tone: 'caution',
            title: `Make “${title}” ready again?`,
            body: hasPassed
              ? 'Any agent can then claim it and change the work. The work has to be handed in and checked again before it can ship.'
              : 'Nobody has the lease on this Work Order any more. Any agent can then claim it and go on.',
            confirmLabel: 'Make ready again',
          }
        : {
            title: holder ? `Release ${holder}’s lease on “${title}”?` : `Release the lease on “${title}”?`,
            body: 'The agent holding it can no longer submit work for this Work Order, and any agent can claim it again. Work the agent has not submitted yet is not kept here.',
            confirmLabel: 'Release lease',
          },
    );
    if (!isSure) return;
    await act.run(async () => {
      // The same call for both cases; `isLeft` changes nothing but the words around it.
      await invoke('workOrders.releaseLease', { id });
      const ready = 'The Work Order is ready for another claim.';
      notices.tell(isLeft ? ready : `Lease released. ${ready}`);
    });
  }
  return (
    <p className={styles.lease}>
      <span>
        Lease: {lease ? <span className="mono">{lease.holder}</span> : 'none'}
        {lease?.baseCommit && (
          <>
            {' '}
            from base <span className="mono">{shortCommit(lease.baseCommit)}</span>
          </>
        )}
      </span>
      {(lease ? !FINISHED.has(status) : isLeft) && (
        <Button size="small" look="quiet" icon={LockOpen} disabled={act.isBusy} onClick={release}>
          {isLeft ? 'Make ready again' : 'Release lease'}
        </Button>
      )}
    </p>
  );
}

/** For when the work was fine and something else was mended: a fact, or a check on GitHub. */
function CheckAgain({ id }: { id: string }) {
  // Mounted at `needs_input` as long as no question is open. An open question takes this button
  // away, and the form for its answer stands below the report.
  const act = useAct('Could not check the work again.', { on: id });
  const notices = useNotices();
  const check = () =>
    act.run(async () => {
      // Goes out with the id alone, without a commit or a text, since nothing new is being handed
      // in.
      await invoke('workOrders.submit', { id });
      notices.tell('The same work is being checked again.');
    });
  return (
    <Button size="small" icon={RefreshCw} disabled={act.isBusy} onClick={check}>
      Check again
    </Button>
  );
}

/**
 * Takes the first unresolved `ask` in the order of the list, so with several open the order of the
 * events decides which is shown. Once that one is resolved, the next comes up. Undefined when none
 * is open.
 */
function openQuestion({ events }: Pick<Submission, 'events'>) {
  return events.find(({ kind, resolvedAt }) => kind === 'ask' && !resolvedAt);
}

/**
 * The type of the prop follows the search above, with undefined for no question. The event's id
 * goes to the form along with the order's, so the answer is tied to this question and not just to
 * the order.
 */
function OpenQuestion({ id, question }: { id: string; question: ReturnType<typeof openQuestion> }) {
  if (!question) return null;
  return (
    <div className={styles.asks}>
      <h3 className="strong">The agent asks: {eventText(question)}</h3>
      <WorkOrderAnswerForm workOrderId={id} eventId={question.id} idPrefix={`wo-${id}`} />
    </div>
  );
}

/**
 * Mounted only when there is at least one event. The rows keep the order in which the events came,
 * and the count covers them all.
 */
function EventLog({ events }: Pick<Submission, 'events'>) {
  return (
    <Disclosure className="small" summary={`Event log (${events.length})`}>
      <ul className={styles.log}>
        {events.map((event) => {
          // Empty for an event without words, and then the colon is left off as well.
          const text = eventText(event);
          return (
            <li key={event.id}>
              <span className="muted">{formatTimestamp(event.createdAt)}</span> {EVENT_LABELS[event.kind]} ·{' '}
              <span className="mono">{event.actor}</span>
              {text && `: ${text}`}
            </li>
          );
        })}
      </ul>
    </Disclosure>
  );
}
