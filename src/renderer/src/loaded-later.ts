import { type ComponentType, createElement, useEffect, useState } from 'react';

/** What loads the code of each such component, in the order in which the window came to know of them. */
const loads: (() => Promise<unknown>)[] = [];

/**
 * A screen, or a part of one, whose code is loaded when it is first shown, or before that by `loadTheRest`. Unlike
 * React's own lazy components it is drawn as soon as the code is there: those wait for a third of a second once they had
 * nothing to show.
 */
export function loadedLater<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  let Loaded: ComponentType<Props> | null = null;
  const loadOnce = async () => {
    Loaded ??= await load();
  };
  loads.push(loadOnce);
  return function LoadedLater(props) {
    const [failure, setFailure] = useState<{ error: unknown } | null>(null);
    const [, setLoaded] = useState(Loaded !== null);
    useEffect(() => {
      loadOnce().then(
        () => setLoaded(true),
        (error) => setFailure({ error }),
      );
    }, []);
    // For the boundary around, like all that keeps a screen from being drawn.
    if (failure) throw failure.error;
    return Loaded && createElement(Loaded, props);
  };
}

/** Loads what nobody has opened yet, one after the other, whenever the window has nothing else to do. */
export function loadTheRest(): void {
  requestIdleCallback(async () => {
    const load = loads.shift();
    if (!load) return;
    // What fails here is loaded anew, and told of, once it is opened.
    await load().catch(() => {});
    loadTheRest();
  });
}
