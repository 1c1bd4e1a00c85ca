import { computerTimeZone } from '#shared/computer-time-zone.ts';

/** The time zone of everything that has none of its own: this computer's. */
export function workspaceTimeZone(): string {
  return computerTimeZone();
}
