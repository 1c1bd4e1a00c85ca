import { useEffect, useEffectEvent, useState } from 'react';
import { isDialogOpen } from '../../components/keyboard/is-dialog-open.ts';
import { isTypingTarget } from '../../components/keyboard/is-typing-target.ts';
import type { AppTarget } from '../../navigation/place.ts';
import { findStep, NO_HISTORY, withPlace } from './place-history.ts';

export interface WorkspaceHistory {
  /** Null where there is nothing to go back to. */
  back: (() => void) | null;
  forward: (() => void) | null;
}

/**
 * The way back through the places of this window, with its keys. It lives in memory only: the browser's own history
 * would keep the addresses of sites and findings.
 */
export function useWorkspaceHistory(
  current: AppTarget | null,
  open: (place: AppTarget) => void,
  siteIds: ReadonlySet<string> | null,
): WorkspaceHistory {
  const [history, setHistory] = useState(NO_HISTORY);

  useEffect(() => {
    if (current) setHistory((before) => withPlace(before, current));
  }, [current]);

  function goTo(step: -1 | 1) {
    const index = findStep(history, step, current, siteIds);
    if (index === null) return null;
    return () => {
      setHistory({ ...history, index });
      open(history.entries[index]!);
    };
  }
  const back = goTo(-1);
  const forward = goTo(1);

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const step = stepOf(event);
    if (!step || event.defaultPrevented || isTypingTarget(event.target) || isDialogOpen()) return;
    event.preventDefault();
    if (step === 'back') back?.();
    else forward?.();
  });
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);

  return { back, forward };
}

function stepOf({ key, altKey, metaKey, shiftKey, ctrlKey }: KeyboardEvent): 'back' | 'forward' | undefined {
  if (shiftKey || ctrlKey) return undefined;
  if (altKey) return ({ ArrowLeft: 'back', ArrowRight: 'forward' } as const)[key];
  return metaKey ? ({ '[': 'back', ']': 'forward' } as const)[key] : undefined;
}
