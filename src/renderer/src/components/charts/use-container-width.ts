import { type RefObject, useLayoutEffect, useState } from 'react';

/**
 * How much room an element has, for what a style sheet alone can't lay out. Null before it is there; a hidden element
 * keeps its last width.
 */
export function useContainerWidth(element: RefObject<HTMLElement | null>): number | null {
  const [width, setWidth] = useState<number | null>(null);
  useLayoutEffect(() => {
    const box = element.current!;
    const measure = () => {
      if (box.clientWidth > 0) setWidth(box.clientWidth);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(box);
    return () => observer.disconnect();
  }, [element]);
  return width;
}
