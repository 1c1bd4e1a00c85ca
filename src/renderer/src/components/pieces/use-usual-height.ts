import { useEffect, useRef } from 'react';
import { PRODUCT_SLUG } from '#shared/brand.ts';

/** Windows that differ by less mostly break their lines alike. */
const WIDTH_STEP = 160;

/** Where the height is kept, for the next window too. */
function keyOf(what: string): string {
  return `${PRODUCT_SLUG}.height.${Math.round(innerWidth / WIDTH_STEP)}.${what}`;
}

/**
 * Keeps a place as high as it was when last seen while it has nothing to show yet, so that nothing below it jumps away
 * from under the pointer. `first` is its height until it has been seen.
 */
export function useUsualHeight<Place extends HTMLElement = HTMLDivElement>(
  what: string,
  first: number,
  isRead: boolean,
) {
  const ref = useRef<Place>(null);
  useEffect(() => {
    const place = ref.current;
    if (!isRead || !place) return;
    const observer = new ResizeObserver(() => {
      // Within something hidden it has no height, which says nothing of the next time.
      if (place.parentElement?.checkVisibility())
        localStorage.setItem(keyOf(what), String(place.offsetHeight));
    });
    observer.observe(place);
    return () => observer.disconnect();
  }, [what, isRead]);
  return {
    ref,
    style: isRead ? undefined : { minHeight: Number(localStorage.getItem(keyOf(what)) ?? first) },
  };
}
