import { type RefObject, useLayoutEffect, useRef } from 'react';

/** How far down the portfolio was left, for as long as the window lives. */
let lastScroll = 0;

/** Leads back to the row from which somebody opened a site, once the sites are there. */
export function useLeftScroll(screen: RefObject<HTMLElement | null>, isListed: boolean, isAdding: boolean) {
  const isBack = useRef(false);
  useLayoutEffect(() => {
    if (!isListed || isBack.current) return;
    isBack.current = true;
    // The form for a new site stands on top.
    if (!isAdding) screen.current?.closest('main')?.scrollTo(0, lastScroll);
  });
  useLayoutEffect(() => {
    const page = screen.current?.closest('main');
    return () => {
      lastScroll = page?.scrollTop ?? 0;
    };
  }, [screen]);
}
