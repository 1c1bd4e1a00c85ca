import { type RefObject, useEffect, useMemo, useState } from 'react';
import { atStart, comeBack, type EntryPart, type InboxPosition, START, toggle } from './inbox-position.ts';

/** What the Inbox was opened for. A number changes with every wish. */
export interface Arrival {
  focusNonce?: number | undefined;
  /** Set besides when it is the opportunity review. */
  opportunityNonce?: number | undefined;
}

/** Where the owner is in the Inbox: as it was left, or at what was asked for. */
export function useInboxPosition(saved: RefObject<InboxPosition | null>, arrival: Arrival) {
  const { focusNonce, opportunityNonce } = arrival;
  const isAsked = focusNonce !== undefined || opportunityNonce !== undefined;
  const wish = `${focusNonce} ${opportunityNonce}`;
  const arrive = (before: InboxPosition) => atStart(before, opportunityNonce !== undefined);

  const [at, setAt] = useState(() => {
    const left = saved.current ?? START;
    return isAsked ? arrive(left) : comeBack(left);
  });
  const [lastWish, setLastWish] = useState(wish);
  if (wish !== lastWish) {
    setLastWish(wish);
    if (isAsked) setAt(arrive(at));
  }

  useEffect(() => {
    saved.current = at;
  }, [saved, at]);

  const ways = useMemo(
    () => ({
      change: (part: Partial<InboxPosition>) => setAt((before) => ({ ...before, ...part })),
      select: (key: string) =>
        setAt((before) =>
          before.selected.key === key ? before : { ...before, selected: { key, index: 0 } },
        ),
      toggle: (part: EntryPart, key: string) =>
        setAt((before) => ({ ...before, opened: toggle(before.opened, part, key) })),
      closeEntry: (key: string) =>
        setAt((before) => ({ ...before, opened: before.opened.filter((part) => part.key !== key) })),
    }),
    [],
  );
  return { at, ...ways };
}
