import { expect } from 'vitest';
import { alertRounds } from '#daemon/alerts/alert-checks.ts';
import { morningDigest } from '#daemon/alerts/morning-digest.ts';
import type { ServiceOptions } from '#daemon/service.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { startWorld, type World } from './world.ts';

/** A world whose service does nothing of its own accord but watch the sites. */
export function watchingWorld(options: Partial<ServiceOptions> = {}): Promise<World> {
  return startWorld({ dueTasks: [morningDigest, alertRounds], ...options });
}

/** For `expect.poll`, where a test waits many times for what takes a moment. */
export const SOON = { interval: 5 };

/** Lets time pass until the next round of checks, and waits for its end. */
export async function nextRound(world: World, milliseconds = 5 * MINUTE_MS): Promise<void> {
  await world.clock.advance(milliseconds);
  const isOver = () => !world.service.context.jobs.active().some(({ kind }) => kind === 'alert_checks');
  await expect.poll(isOver, SOON).toBe(true);
}

export async function addSite(world: World, slug: string): Promise<string> {
  const site = { slug, name: slug, domain: `${slug}.example`, url: `https://${slug}.example` };
  return (await world.call('sites.create', site)).site.site_uid;
}

/** The kinds of the open alerts. */
export async function alertKinds(world: World): Promise<string[]> {
  return (await world.call('alerts.list', { state: 'open' })).alerts.map(({ kind }) => kind);
}
