import { useEffect, useEffectEvent } from 'react';
import { isTypingTarget } from '../components/keyboard/is-typing-target.ts';

interface FrameShortcuts {
  onToggleRail: () => void;
  onTogglePalette: () => void;
  onToggleActivity: () => void;
}

/** What the screens open lies at the end of the page, over the frame. What the frame opened would lie behind it. */
const OPENED_BY_A_SCREEN = ':is([aria-modal="true"], [role="menu"]):not(#root *)';

/** The keys of the frame, pressed with Control or Command. */
export function useFrameShortcuts({ onToggleRail, onTogglePalette, onToggleActivity }: FrameShortcuts): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!event.metaKey && !event.ctrlKey) return;
    const key = event.key.toLowerCase();
    const toggle = { '\\': onToggleRail, k: onTogglePalette, j: onToggleActivity }[key];
    if (!toggle || (key === '\\' && isTypingTarget(event.target))) return;
    event.preventDefault();
    // A key that is held down would toggle on and on.
    if (!event.repeat && !document.querySelector(OPENED_BY_A_SCREEN)) toggle();
  });
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
