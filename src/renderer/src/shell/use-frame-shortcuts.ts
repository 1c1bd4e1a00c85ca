import { useEffect, useEffectEvent } from 'react';
import { isTypingTarget } from '../components/keyboard/is-typing-target.ts';

interface FrameShortcuts {
  onToggleRail: () => void;
  onTogglePalette: () => void;
  onToggleActivity: () => void;
}

/** Dialogs of the screens lie at the end of the page, over the frame. What the frame opened would lie behind them. */
const DIALOG_OF_A_SCREEN = '[aria-modal="true"]:not(#root *)';

/** The keys of the frame, pressed with Control or Command. */
export function useFrameShortcuts({ onToggleRail, onTogglePalette, onToggleActivity }: FrameShortcuts): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!event.metaKey && !event.ctrlKey) return;
    const key = event.key.toLowerCase();
    const toggle = { '\\': onToggleRail, k: onTogglePalette, j: onToggleActivity }[key];
    if (!toggle || (key === '\\' && isTypingTarget(event.target))) return;
    event.preventDefault();
    if (!document.querySelector(DIALOG_OF_A_SCREEN)) toggle();
  });
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
