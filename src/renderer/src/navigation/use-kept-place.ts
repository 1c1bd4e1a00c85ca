import { type RefObject, useEffect, useRef } from 'react';

/**
 * Puts the keyboard on the heading of the screen that is gone to, when what it was on has gone with the last one. The
 * browser would begin anew at the top of the window.
 */
export function useKeptPlace(screen: RefObject<HTMLElement | null>, address: string | null): void {
  const last = useRef(address);
  useEffect(() => {
    const isStart = last.current === null;
    last.current = address;
    if (isStart || document.activeElement !== document.body) return;
    const heading = screen.current?.querySelector('h1');
    if (!heading) return;
    heading.tabIndex = -1;
    heading.focus({ preventScroll: true });
  }, [screen, address]);
}
