import { useMemo, useRef, useState } from 'react';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { nullText, plural } from '../../../components/format/figures.ts';
import type { StatusTone } from '../../../components/pieces/status-badge.tsx';
import { followJob } from '../../../jobs/follow-job.ts';
import { jobNumber } from '../../../jobs/job-result.ts';
import { jobProblem } from '../../../jobs/job-words.ts';
import { formatWhen } from './snooze.ts';

/** What the Inbox has to say about what was done in it. */
export interface InboxMessages {
  /** The last decision, which can be taken back. */
  undo: { key: string; text: string } | null;
  notice: { text: string; tone: StatusTone } | null;
  error: string | null;
}

export type InboxActions = ReturnType<typeof useInboxActions>['actions'];

/** Everything that the owner can have done to entries, and how it went. An entry is closed once it is dealt with. */
export function useInboxActions(reload: () => void, closeEntry: (key: string) => void) {
  const [messages, setMessages] = useState<InboxMessages>({ undo: null, notice: null, error: null });
  /** The entries whose decision is on its way. */
  const [pending, setPending] = useState<ReadonlySet<string>>(new Set());
  const [isCollecting, setIsCollecting] = useState(false);
  /** Known at once, where the state follows with the next drawing. */
  const collects = useRef(false);

  const actions = useMemo(() => {
    const say = (part: Partial<InboxMessages>) => setMessages((before) => ({ ...before, ...part }));

    /** Marks the entry while something is done to it, and says what went wrong. */
    async function change(key: string, failed: string, act: () => Promise<void>) {
      setPending((keys) => new Set(keys).add(key));
      say({ error: null });
      try {
        await act();
        reload();
      } catch (error) {
        say({ error: messageOf(error, failed) });
      } finally {
        setPending((keys) => {
          const rest = new Set(keys);
          rest.delete(key);
          return rest;
        });
      }
    }

    return {
      say,
      dismiss: ({ key, title }: InboxEntry) =>
        change(key, 'That did not work.', async () => {
          await invoke('inbox.dismiss', { key });
          say({ undo: { key, text: `Dismissed “${title}”.` } });
          closeEntry(key);
        }),
      snooze: ({ key, title }: InboxEntry, until: string) =>
        change(key, 'That did not work.', async () => {
          const { entry } = await invoke('inbox.snooze', { key, until });
          const end = formatWhen(entry.decision?.until ?? until);
          const text = `Snoozed “${title}” until ${end}. It comes back sooner if it gets worse.`;
          say({ undo: { key, text } });
          closeEntry(key);
        }),
      restore: (key: string, title?: string) =>
        change(key, 'Could not restore it.', async () => {
          const { restored } = await invoke('inbox.restore', { key });
          const subject = title === undefined ? 'The entry' : `“${title}”`;
          say({
            undo: null,
            notice: restored
              ? { text: `${subject} is back in the Inbox.`, tone: 'pass' }
              : { text: 'Nothing to undo: it is already in the Inbox.', tone: 'data' },
          });
        }),
      answered(key: string, sentence: string) {
        closeEntry(key);
        say({ notice: { text: sentence, tone: 'pass' }, error: null });
        reload();
      },
      /** Fetches the paid results that are waiting at the provider. That costs nothing. */
      async collect() {
        if (collects.current) return;
        collects.current = true;
        setIsCollecting(true);
        say({
          notice: { text: 'Collecting finished DataForSEO results (US$0)…', tone: 'data' },
          error: null,
        });
        try {
          say({ notice: { text: await collectPending(), tone: 'pass' } });
          reload();
        } catch (error) {
          say({ notice: null, error: messageOf(error, 'Could not collect the waiting results.') });
        } finally {
          collects.current = false;
          setIsCollecting(false);
        }
      },
    };
  }, [reload, closeEntry]);

  return { messages, pending, isCollecting, actions };
}

/** Answers what came of it, in words. */
async function collectPending(): Promise<string> {
  const run = await invoke('runs.dfs', { command: 'collect_pending', mode: 'queued', dryRun: false });
  if (run.job) {
    const job = await followJob(run.job.id);
    const problem = jobProblem(job);
    if (problem) throw new Error(problem);
    return `Checked waiting results (${nullText(jobNumber(job, 'collectedTasks'))} collected, US$0.0000).`;
  }
  if (run.reason) throw new Error(run.reason);
  const count = run.collectedCount ?? null;
  return count === null ? 'Checked waiting results (US$0).' : `Collected ${plural(count, 'result')} (US$0).`;
}

function messageOf(error: unknown, otherwise: string): string {
  return (error instanceof Error && error.message) || otherwise;
}
