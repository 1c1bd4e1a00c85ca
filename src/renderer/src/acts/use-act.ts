import { useCallback, useId, useState, useSyncExternalStore } from 'react';
import { inWords } from '../bridge/in-words.ts';
import { Listeners } from '../bridge/listeners.ts';
import { useNotices } from './notices.ts';

export interface Act {
  /** Does what is given, unless the last is still being done. Answers whether it was done. */
  run(work: () => Promise<unknown>): Promise<boolean>;
  isBusy: boolean;
  /** Why the last one failed, in a sentence. */
  error: string | null;
}

interface ActOptions {
  /**
   * Names what is acted on: one act at a time for all who name the same. It stays busy while its components come and
   * go. Without a name the component has it for itself.
   */
  on?: string;
  /** The component shows the error itself. Otherwise the screen's notices tell it. */
  inPlace?: boolean;
}

/** What is being acted on. */
const busy = new Set<string>();
const changes = new Listeners();
const subscribe = (listener: () => void) => changes.add(listener);

/**
 * Has something done, and says when that fails: `failed` for want of better words. What changed is read again by
 * itself, since the service tells of it.
 */
export function useAct(failed: string, { on, inPlace = false }: ActOptions = {}): Act {
  const own = useId();
  const thing = on ?? own;
  const notices = useNotices();
  const isBusy = useSyncExternalStore(subscribe, () => busy.has(thing));
  const [failure, setFailure] = useState<{ thing: string; error: string } | null>(null);

  const run = useCallback(
    async (work: () => Promise<unknown>): Promise<boolean> => {
      if (busy.has(thing)) return false;
      busy.add(thing);
      changes.call();
      setFailure(null);
      if (!inPlace) notices.clear('failure');
      try {
        await work();
        return true;
      } catch (thrown) {
        const error = (thrown instanceof Error && inWords(thrown)) || failed;
        setFailure({ thing, error });
        if (!inPlace) notices.fail(error);
        return false;
      } finally {
        busy.delete(thing);
        changes.call();
      }
    },
    [thing, failed, inPlace, notices],
  );
  return { run, isBusy, error: failure?.thing === thing ? failure.error : null };
}
