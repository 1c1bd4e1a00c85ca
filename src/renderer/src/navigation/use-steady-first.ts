import { useState } from 'react';

/**
 * What counts of a list until one is chosen: its first, by id. It stays the same when another comes to stand before it,
 * since somebody may be typing something about it.
 */
export function useSteadyFirst(ids: readonly string[] | undefined): string | null {
  const [first, setFirst] = useState<string | null>(null);
  if (!ids || (first !== null && ids.includes(first))) return first;
  const next = ids[0] ?? null;
  if (next !== first) setFirst(next);
  return next;
}
