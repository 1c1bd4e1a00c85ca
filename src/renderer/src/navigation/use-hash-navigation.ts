import { useEffect, useEffectEvent, useRef } from 'react';
import { type AppTarget, appTargetToHash, hashToAppTarget, sameTarget } from './place.ts';

/** Keeps the window's address at the place on screen, and opens the places that are put into the address. */
export function useHashNavigation(current: AppTarget | null, openTarget: (target: AppTarget) => void): void {
  const open = useEffectEvent(openTarget);
  /** Where the window was asked to start. Until it is there, the screen that shows first must not write over it. */
  const start = useRef<AppTarget | null>(null);
  /** As last read or written. Any other address is a place that somebody asks for, and its event is on its way. */
  const known = useRef('');

  useEffect(() => {
    function openAddress() {
      known.current = window.location.hash;
      const target = readHashTarget();
      if (target) open(target);
      return target;
    }
    start.current = openAddress();
    window.addEventListener('hashchange', openAddress);
    return () => window.removeEventListener('hashchange', openAddress);
  }, []);

  useEffect(() => {
    if (!current || (start.current && !sameTarget(current, start.current))) return;
    start.current = null;
    if (window.location.hash !== known.current) return;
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
