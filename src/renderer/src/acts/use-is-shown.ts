import { type RefObject, useEffect, useRef } from 'react';

/** Whether a component is still there, for what is to follow an act: whoever has gone elsewhere isn't to be led away. */
export function useIsShown(): RefObject<boolean> {
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return isShown;
}
