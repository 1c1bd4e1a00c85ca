import { type RefObject, useLayoutEffect, useState } from 'react';

/** Whether an element has less room than it would like, for what a style sheet alone can't lay out. */
export function useIsNarrow(element: RefObject<HTMLElement | null>, comfortable: number): boolean {
  const [isNarrow, setIsNarrow] = useState(false);
  useLayoutEffect(() => {
    const box = element.current!;
    const measure = () => setIsNarrow(box.clientWidth < comfortable);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(box);
    return () => observer.disconnect();
  }, [element, comfortable]);
  return isNarrow;
}
