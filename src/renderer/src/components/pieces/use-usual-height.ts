import { useEffect, useRef } from 'react';

/** By what stands there, in pixels */
const heights = new Map<string, number>();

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
    const observer = new ResizeObserver(() => heights.set(what, place.offsetHeight));
    observer.observe(place);
    return () => observer.disconnect();
  }, [what, isRead]);
  return { ref, style: isRead ? undefined : { minHeight: heights.get(what) ?? first } };
}
