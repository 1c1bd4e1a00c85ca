import { useCallback, useState, useSyncExternalStore } from 'react';

const NARROW_QUERY = '(max-width: 800px)';

/**
 * Whether the rail shows icons only. In a wide window its owner says so; a narrow one shows the names on request, until
 * the next move.
 */
export function useRailState() {
  const narrow = useNarrowWindow();
  const [wideCollapsed, setWideCollapsed] = useState(false);
  const [narrowExpanded, setNarrowExpanded] = useState(false);
  // A window that was wide in between begins with icons again.
  if (!narrow && narrowExpanded) setNarrowExpanded(false);

  const toggle = useCallback(
    () => (narrow ? setNarrowExpanded((expanded) => !expanded) : setWideCollapsed((collapsed) => !collapsed)),
    [narrow],
  );
  const afterNavigate = useCallback(() => setNarrowExpanded(false), []);
  return { collapsed: narrow ? !narrowExpanded : wideCollapsed, toggle, afterNavigate };
}

function useNarrowWindow(): boolean {
  return useSyncExternalStore(subscribe, readNarrow);
}

function subscribe(listener: () => void): () => void {
  const query = matchMedia(NARROW_QUERY);
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}

function readNarrow(): boolean {
  return matchMedia(NARROW_QUERY).matches;
}
