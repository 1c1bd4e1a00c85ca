import { expect, test } from 'vitest';
import { authenticateBearer } from '#engine/storage/control/agent-profiles.ts';
import { recordAgentActivity } from '#engine/storage/workspace/agent-activity.ts';
import { startWorld } from '#test/world/world.ts';

test('an agent token works until it is revoked, and its use is told', async () => {
  const { call, service } = await startWorld();
  const { control, workspace } = service.context.stores;
  const { profile, token } = await call('mcp.tokens.create', { name: ' Codex ', grants: ['read'] });
  expect(token).toMatch(/^dml_p_/);
  expect(profile).toMatchObject({ name: 'Codex', grants: ['read'], last_used_at: null, first_read: null });
  expect(authenticateBearer(control, token)).toMatchObject({ actorId: profile.profile_id });

  for (const toolName of ['work_order_claim', 'sites_find', 'query']) {
    recordAgentActivity(workspace, {
      actorId: profile.profile_id,
      eventKind: 'tool_call',
      toolName,
      summary: toolName,
      payload: { status: 'ok', clientName: 'codex' },
    });
  }
  const { profiles, mcpAddress, mcpPort } = await call('mcp.tokens.list');
  expect(mcpAddress).toBe(`http://127.0.0.1:${mcpPort}/mcp`);
  expect(profiles).toEqual([
    {
      ...profile,
      last_used_at: expect.any(String),
      first_read: { at: expect.any(String), tool: 'sites_find' },
    },
  ]);

  expect(await call('mcp.tokens.revoke', { profileId: profile.profile_id })).toEqual({ revoked: true });
  expect(authenticateBearer(control, token)).toBeNull();
  await expect(call('mcp.tokens.create', { name: 'Codex' })).rejects.toMatchObject({ code: 'conflict' });
  await expect(call('mcp.tokens.revoke', { profileId: 'other' })).rejects.toMatchObject({
    code: 'not_found',
  });
});
