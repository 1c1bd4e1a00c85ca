import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatWhen } from './snooze.ts';

/** The last decision, which can be taken back. */
export interface Undo {
  key: string;
  text: string;
}

/** What follows from a decision elsewhere in the Inbox */
export interface AfterDecision {
  /** Null once nothing is left to take back. */
  offerUndo: (undo: Undo | null) => void;
  /** An entry is closed once it is dealt with. */
  closeEntry: (key: string) => void;
}

/** Puts an entry aside or fetches it back: one at a time, from wherever. */
export function useDecisions(key: string, { offerUndo, closeEntry }: AfterDecision) {
  const notices = useNotices();
  const on = `inbox ${key}`;
  const decision = useAct('That did not work.', { on });
  const restoring = useAct('Could not restore it.', { on });

  function decided(text: string) {
    offerUndo({ key, text });
    closeEntry(key);
  }
  return {
    isBusy: decision.isBusy,
    dismiss: (title: string) =>
      decision.run(async () => {
        await invoke('inbox.dismiss', { key });
        decided(`Dismissed “${title}”.`);
      }),
    snooze: (title: string, until: string) =>
      decision.run(async () => {
        const { entry } = await invoke('inbox.snooze', { key, until });
        const end = formatWhen(entry.decision?.until ?? until);
        decided(`Snoozed “${title}” until ${end}. It comes back sooner if it gets worse.`);
      }),
    restore: (title?: string) =>
      restoring.run(async () => {
        const { restored } = await invoke('inbox.restore', { key });
        offerUndo(null);
        const subject = title === undefined ? 'The entry' : `“${title}”`;
        if (restored) notices.tell(`${subject} is back in the Inbox.`);
        else notices.tell('Nothing to undo: it is already in the Inbox.', { tone: 'data' });
      }),
  };
}
