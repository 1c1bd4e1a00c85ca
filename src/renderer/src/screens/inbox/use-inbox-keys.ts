import { useEffect, useEffectEvent } from 'react';
import { isDialogOpen } from '../../components/keyboard/is-dialog-open.ts';
import { isTypingTarget } from '../../components/keyboard/is-typing-target.ts';

interface InboxKeys {
  onSearch: () => void;
  onMove: (steps: 1 | -1) => void;
  onEnter: () => void;
  /** Closes what was opened last. */
  onEscape: () => void;
}

/** Enter presses what has the focus there. */
const PRESSED = 'button, summary, a';

/** The keys of the Inbox. They work wherever the focus is, except where they mean something else. */
export function useInboxKeys(keys: InboxKeys): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target as Element;
    if (event.metaKey || event.ctrlKey || event.altKey || isDialogOpen()) return;
    if (event.key === 'Escape') {
      // An answer that was begun would be lost.
      if (!(target instanceof HTMLTextAreaElement && target.value)) keys.onEscape();
      return;
    }
    if (isTypingTarget(target) || target.closest('form')) return;
    if (event.key === '/') {
      event.preventDefault();
      keys.onSearch();
    }
    if (target.closest('[data-own-keys]')) return;
    const key = event.key.toLowerCase();
    if (key === 'j') keys.onMove(1);
    if (key === 'k') keys.onMove(-1);
    // Held down, it would go on where it has led.
    if (event.key === 'Enter' && !event.repeat && !target.closest(PRESSED)) keys.onEnter();
  });
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
