import { type FocusEvent, useEffect, useRef } from 'react';

/**
 * Keeps the keyboard in an area when what had its focus is gone: a dismissed entry, a form that closed, the button of a
 * message. The browser would begin anew at the top of the window. With a place, only when that has changed.
 */
export function useKeptFocus(findNext: () => HTMLElement | null | undefined, place?: string | null) {
  const hadFocus = useRef(false);
  const lastPlace = useRef(place);
  useEffect(() => {
    const isMoved = place === undefined || place !== lastPlace.current;
    lastPlace.current = place;
    if (isMoved && hadFocus.current && document.activeElement === document.body)
      findNext()?.focus({ preventScroll: true });
  });
  return {
    onFocus() {
      hadFocus.current = true;
    },
    // React calls this when the focus moves on, but not when the focused element is removed. A button that is disabled
    // while it works loses the focus as well, and is often gone afterwards.
    onBlur({ target }: FocusEvent) {
      hadFocus.current = target.matches(':disabled');
    },
  };
}
