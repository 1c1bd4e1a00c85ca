import { createHash } from 'node:crypto';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';

/** What Google allows for each property, in a day that ends at midnight in California. */
export const INSPECTIONS_A_DAY = 2_000;

const USED = 'url_inspection.used_today';

export function inspectionsUsedToday(control: ControlStore, property: string): number {
  const { day, counts } = used(control);
  return day === pacificDateOf(new Date()) ? (counts[keyOf(property)] ?? 0) : 0;
}

/** Whoever is told by Google that nothing is left counts everything as used. */
export function countInspections(control: ControlStore, property: string, count: number): void {
  const today = pacificDateOf(new Date());
  const before = used(control);
  const counts = before.day === today ? before.counts : {};
  const key = keyOf(property);
  const total = Math.min((counts[key] ?? 0) + count, INSPECTIONS_A_DAY);
  setOwnConfig(control, USED, JSON.stringify({ day: today, counts: { ...counts, [key]: total } }));
}

/** The count stays when a site is removed, which nothing may name any more. */
function keyOf(property: string): string {
  return createHash('sha256').update(property).digest('hex');
}

function used(control: ControlStore): { day: unknown; counts: Record<string, number> } {
  const { day, counts } = safeJsonObject(getConfig(control, USED));
  return { day, counts: (counts ?? {}) as Record<string, number> };
}
