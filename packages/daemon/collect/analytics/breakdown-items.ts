import type { Ga4OrganicItem } from '#engine/storage/workspace/ga4-organic.ts';

const LONGEST = 240;
/** What Google Analytics itself calls a source or landing page that it doesn't know. */
const UNKNOWN = '(not set)';

/** A day's items as they can be stored: each once, none without sessions, and none too long. */
export function breakdownItems(items: readonly Ga4OrganicItem[]): Ga4OrganicItem[] {
  const kept = new Map<string, Ga4OrganicItem>();
  for (const { key, sessions, engagedSessions } of items) {
    if (sessions <= 0) continue;
    const name = key.replaceAll('\0', '').slice(0, LONGEST).toWellFormed().trim() || UNKNOWN;
    const item = kept.getOrInsertComputed(name, () => ({ key: name, sessions: 0, engagedSessions: 0 }));
    item.sessions += sessions;
    item.engagedSessions += Math.min(engagedSessions, sessions);
  }
  return [...kept.values()];
}
