import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';

/** The selected entry by its key, so that one arriving above it doesn't take its place. */
export interface Selection {
  key: string | null;
  index: number;
}

export const FIRST: Selection = { key: null, index: 0 };

/** The selection in a list that may have changed: once its entry has gone, the one that took its place. */
export function followSelection(
  { key, index }: Selection,
  entries: readonly Pick<InboxEntry, 'key'>[],
): Selection {
  const found = entries.findIndex((entry) => entry.key === key);
  const at = found >= 0 ? found : Math.max(0, Math.min(index, entries.length - 1));
  return { key: entries[at]?.key ?? null, index: at };
}
