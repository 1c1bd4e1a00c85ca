/**
 * What has been going on since a moment, with how much there is of it. It has happened again once the moment is a
 * later one, and got worse once there is more.
 */
export function ongoing(count: number, since: string | null = null): string {
  return since === null ? String(count) : `${count} since ${since}`;
}

export function countOf(occurrence: string | null): number | null {
  return partsOf(occurrence)?.count ?? null;
}

/** Whether what was decided about one occurrence of a condition holds for another too. */
export function isCovered(occurrence: string | null, decided: string | null): boolean {
  if (occurrence === decided) return true;
  const [now, then] = [partsOf(occurrence), partsOf(decided)];
  if (!now || !then || now.since > then.since) return false;
  return now.since < then.since || now.count <= then.count;
}

function partsOf(occurrence: string | null): { count: number; since: string } | null {
  const [, count, since = ''] = /^(\d+)(?: since (.+))?$/.exec(occurrence ?? '') ?? [];
  return count === undefined ? null : { count: Number(count), since };
}
