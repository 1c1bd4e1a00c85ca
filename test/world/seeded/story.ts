import type { RunningService } from '#daemon/service.ts';
import { getSiteBySlug, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays, dayIn } from '#shared/calendar-day.ts';
import type { DaemonInput, DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import type { StandInGoogle } from '../google/google.ts';
import type { SetClock } from '../set-clock.ts';
import { TIME_ZONE } from './businesses.ts';
import type { Sites } from './sites-online.ts';

type Act = () => unknown;

/**
 * What happened in the workspace, told in any order and played in that of time: everything that is stored gets the
 * moment at which it happened.
 */
export class Story {
  readonly service: RunningService;
  readonly google: StandInGoogle;
  readonly online: Sites;
  /** When it ends. */
  readonly end: Date;
  readonly today: string;
  readonly #clock: SetClock;
  readonly #acts: { at: number; act: Act }[] = [];

  constructor(parts: Pick<Story, 'service' | 'google' | 'online' | 'end'>, clock: SetClock) {
    this.service = parts.service;
    this.google = parts.google;
    this.online = parts.online;
    this.end = parts.end;
    this.today = dayIn(TIME_ZONE, parts.end);
    this.#clock = clock;
  }

  get workspace() {
    return this.service.context.stores.workspace;
  }

  site(slug: string): SiteRow {
    return getSiteBySlug(this.workspace, slug)!;
  }

  /** The owner's calendar day so many days ago. */
  day(daysAgo: number): string {
    return addDays(this.today, -daysAgo);
  }

  /** Whether the owner's clock has shown a time on the last day. */
  hasPassed(time: string): boolean {
    return this.#at(0, time) <= this.end.getTime();
  }

  /** On a day some days ago, at a time of the owner's clock. */
  on(daysAgo: number, time: string, act: Act): void {
    this.#tell(this.#at(daysAgo, time), act);
  }

  /** Shortly before the end. */
  minutesAgo(minutes: number, act: Act): void {
    this.#tell(this.end.getTime() - minutes * MINUTE_MS, act);
  }

  async play(): Promise<void> {
    const acts = this.#acts.splice(0).sort((a, b) => a.at - b.at);
    for (const { at, act } of acts) {
      this.#clock.set(new Date(at));
      await act();
    }
    this.#clock.set(this.end);
  }

  /** Does what the owner does in the application, which the activity log tells too. */
  async owner<Method extends DaemonMethod>(
    method: Method,
    input: DaemonInput<Method>,
  ): Promise<DaemonOutput<Method>> {
    const answer = await this.service.dispatcher.dispatch(method, input, OWNER_CALLER);
    return answer as DaemonOutput<Method>;
  }

  #at(daysAgo: number, time: string): number {
    const day = Temporal.PlainDate.from(this.day(daysAgo));
    return day.toZonedDateTime({ timeZone: TIME_ZONE, plainTime: time }).epochMilliseconds;
  }

  #tell(at: number, act: Act): void {
    this.#acts.push({ at, act });
  }
}
