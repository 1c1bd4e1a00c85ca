import { expect, test } from 'vitest';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import type { AgentCaller } from '../caller.ts';

const agent: AgentCaller = { role: 'profile', profileId: 'p1', name: 'Reader', grants: ['read'] };

test('the activity log holds what agents ask for and what the owner does, but no secret', async () => {
  const { call, service } = await startWorld();
  const { dispatcher, context } = service;
  const siteUid = siteIn(context.stores.workspace, { name: 'Sparky' });

  await dispatcher.dispatch('jobs.list', { siteUid }, { ...agent, tool: 'status', clientName: 'codex' });
  await expect(dispatcher.dispatch('jobs.cancel', { jobId: 'j1' }, agent)).rejects.toThrow();
  await expect(dispatcher.dispatch('jobs.get', { jobId: 'token=hushhush' }, agent)).rejects.toThrow();
  await call('settings.setTheme', { theme: 'light' });
  await call('auth.saveDfsCredentials', { login: 'owner@example.com', password: 'hushhush' });
  await call('settings.get');

  const { events } = await call('activity.list');
  expect(events.map(({ payloadJson, ...event }) => ({ ...event, ...JSON.parse(payloadJson) }))).toMatchObject(
    [
      { actor: 'owner', toolOrAction: 'auth.saveDfsCredentials', domain: 'auth', status: 'ok' },
      { actor: 'owner', summary: 'Changed the theme.', about: { theme: 'light' } },
      { actor: 'p1', toolOrAction: 'jobs.get', status: 'error', code: 'not_found' },
      { actor: 'p1', toolOrAction: 'jobs.cancel', status: 'error', requiredGrant: 'write' },
      {
        actor: 'p1',
        toolOrAction: 'status',
        domain: 'jobs',
        siteUid,
        status: 'ok',
        summary: 'Looked at the background jobs for Sparky.',
        clientName: 'codex',
        durationMs: expect.any(Number),
      },
    ],
  );
  expect(JSON.stringify(events)).not.toContain('hushhush');

  const ids = async (filter: object) => (await call('activity.list', filter)).events.map(({ id }) => id);
  expect(await ids({ siteUid })).toEqual([events[4]!.id]);
  expect(await ids({ status: 'error', limit: 1 })).toEqual([events[2]!.id]);
});

test('a call goes through when the activity log cannot be written', async () => {
  const { call, service, logged } = await startWorld();
  service.context.stores.workspace.db.exec('DROP TABLE agent_activity_events');
  expect(await call('settings.setTheme', { theme: 'light' })).toMatchObject({ theme: 'light' });
  expect(logged.join()).toContain('settings.setTheme');
});
