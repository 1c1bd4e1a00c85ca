import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';

const KEPT_AS = 'google.searches_finished_through';

/** The latest day that Google has finished, as it last said of any property. Empty while it hasn't said. */
export function finishedThrough(control: ControlStore, today: string): string {
  const date = getConfig(control, KEPT_AS) ?? '';
  // A later one is that of a clock that has been set right since.
  return date < today ? date : '';
}

export function saveFinished(control: ControlStore, date: string, today: string): void {
  if (date > finishedThrough(control, today)) setOwnConfig(control, KEPT_AS, date);
}
