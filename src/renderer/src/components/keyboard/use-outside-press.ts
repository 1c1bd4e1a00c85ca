import { type RefObject, useEffect, useEffectEvent } from 'react';

/** Tells when the mouse is pressed anywhere but on the given elements: a float closes then. */
export function useOutsidePress(inside: RefObject<HTMLElement | null>[], onPress: () => void): void {
  const onMouseDown = useEffectEvent(({ target }: MouseEvent) => {
    if (!inside.some(({ current }) => current?.contains(target as Node))) onPress();
  });
  useEffect(() => {
    document.addEventListener('mousedown', onMouseDown, true);
    return () => document.removeEventListener('mousedown', onMouseDown, true);
  }, []);
}
