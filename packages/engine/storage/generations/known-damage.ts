import { statSync } from 'node:fs';
import type { ControlStore } from '../control/control-store.ts';
import { getConfig, setOwnConfig } from '../control/service-config.ts';
import { safeJsonObject } from '../safe-json-object.ts';

/**
 * The setting that keeps what a full check found wrong with the warehouse. On a large one that check takes minutes,
 * so the next start must know without repeating it.
 */
const STORAGE_DAMAGED_CONFIG_KEY = 'storage.damaged.gsc';

/** Keeps the problems of a closed warehouse, for as long as its file stays as it is now. */
export function saveDamage(control: ControlStore, gscDb: string, problems: string[]): void {
  const damage = { problems: problems.slice(0, 20), file: stateOf(gscDb) };
  setOwnConfig(control, STORAGE_DAMAGED_CONFIG_KEY, JSON.stringify(damage));
}

/** What is known to be wrong with the warehouse. Nothing for a file that took the damaged one's place. */
export function knownDamage(control: Pick<ControlStore, 'db'>, gscDb: string): string[] {
  const { problems, file } = safeJsonObject(getConfig(control, STORAGE_DAMAGED_CONFIG_KEY));
  return Array.isArray(problems) && file === stateOf(gscDb) ? problems : [];
}

function stateOf(file: string): string | null {
  const found = statSync(file, { throwIfNoEntry: false });
  return found ? `${found.ino} ${found.size} ${found.mtimeMs}` : null;
}
