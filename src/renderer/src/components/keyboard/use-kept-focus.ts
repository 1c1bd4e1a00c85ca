import { type FocusEvent, useEffect, useRef } from 'react';
import { isFocusLost, isStopgap } from './use-focus-nearby.ts';

/**
 * Keeps the keyboard in an area when what had its focus is gone: a dismissed entry, a form that closed, the button of a
 * message. The browser would begin anew at the top of the window. With a place, only when that has changed.
 */
export function useKeptFocus(findNext: () => HTMLElement | null | undefined, place?: string | null) {
  const last = useRef<HTMLElement | null>(null);
  const lastPlace = useRef(place);
  useEffect(() => {
    const isMoved = place === undefined || place !== lastPlace.current;
    lastPlace.current = place;
    if (!isMoved || !last.current || !isFocusLost()) return;
    // A field that is locked while it is saved gets the keyboard back.
    const isLocked = place === undefined && last.current.isConnected;
    (isLocked ? last.current : findNext())?.focus({ preventScroll: true });
  });
  return {
    onFocus({ target }: FocusEvent<HTMLElement>) {
      if (!isStopgap(target)) last.current = target;
    },
    // React calls this when the focus moves on, but not when the focused element is removed. One that is disabled while
    // it is saved loses the focus as well, and may be gone afterwards.
    onBlur({ target }: FocusEvent<HTMLElement>) {
      if (!target.matches(':disabled')) last.current = null;
    },
  };
}
