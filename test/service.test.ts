import { expect, test } from 'vitest';
import { OWNER_CALLER } from '#shared/daemon-registry/owner-caller.ts';
import { startWorld } from './world/world.ts';

test('what cannot be carried out is refused, each in its own way', async () => {
  const world = await startWorld();
  const { dispatcher } = world.service;
  const agent = { role: 'profile', profileId: 'p', name: 'Reader', grants: ['read'] } as const;
  const cases = [
    ['daemon.explode', undefined, OWNER_CALLER, 'unknown_call', {}],
    ['jobs.get', {}, OWNER_CALLER, 'invalid_input', { field: 'jobId' }],
    ['daemon.ping', {}, OWNER_CALLER, 'invalid_input', {}],
    ['backup.schedule', undefined, OWNER_CALLER, 'conflict', { reason: 'not_built' }],
    ['backup.schedule', undefined, agent, 'forbidden', { reason: 'owner_only' }],
    ['jobs.cancel', { jobId: 'j' }, agent, 'forbidden', { reason: 'grant_missing' }],
  ] as const;
  for (const [method, input, caller, code, details] of cases) {
    await expect(dispatcher.dispatch(method, input, caller as never), method).rejects.toMatchObject({
      code,
      details,
    });
  }
});

test('what the owner sets is still set after a restart, and every screen is told', async () => {
  const world = await startWorld();
  await world.call('settings.setTheme', { theme: 'light' });
  await expect
    .poll(() => world.events)
    .toContainEqual(expect.objectContaining({ type: 'invalidate', domain: 'policy' }));
  await world.restart();
  expect(await world.call('settings.get')).toMatchObject({ theme: 'light' });
});
