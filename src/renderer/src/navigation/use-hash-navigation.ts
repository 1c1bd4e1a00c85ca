import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { type AppTarget, appTargetToHash, hashToAppTarget } from './place.ts';

/** Keeps the window's address at the place on screen, and opens the places that are put into the address. */
export function useHashNavigation(current: AppTarget | null, openTarget: (target: AppTarget) => void): void {
  const open = useEffectEvent(openTarget);
  /** As last read or written. Any other address is a place that somebody asks for, and its event is on its way. */
  const known = useRef(window.location.hash);

  // With the first drawing, so that no change of the address is missed after that.
  useLayoutEffect(() => {
    function openAddress() {
      known.current = window.location.hash;
      const target = readHashTarget();
      if (target) open(target);
    }
    window.addEventListener('hashchange', openAddress);
    return () => window.removeEventListener('hashchange', openAddress);
  }, []);

  useEffect(() => {
    if (!current || window.location.hash !== known.current) return;
    writeHash(appTargetToHash(current));
    known.current = window.location.hash;
  }, [current]);
}

export function readHashTarget(): AppTarget | null {
  return hashToAppTarget(window.location.hash);
}

/** In place: the window keeps its own way back, and this raises no event. */
function writeHash(hash: string): void {
  if (window.location.hash !== hash) window.history.replaceState(window.history.state, '', hash);
}
