/*
 * Pins down the words and states that the agents screen derives from tokens and calls. The tables
 * hold the precedence between cases, so a reordered condition in agent-words.ts shows up as a
 * failing row. The cases use plain objects with just the fields needed, and no service is
 * involved.
 */
import { expect, test } from 'vitest';
import { accessLabel, clientFor, readState, suggestedLabel } from './agent-words.ts';

test('the next free label leaves out those of revoked tokens too', () => {
  // Neither entry says whether it is revoked, so only the labels can count: 'Codex' and 'Codex 2'
  // are taken, which leaves 'Codex 3'.
  const tokens = [{ label: 'Codex' }, { label: 'Codex 2' }];
  expect(suggestedLabel('Codex', tokens)).toBe('Codex 3');
  expect(suggestedLabel('Cursor', tokens)).toBe('Cursor');
});

// The owner has no grants and is still 'Owner', so the role must win over the empty list that
// gives a profile 'No access'.
test.each([
  ['profile', ['read', 'write'], 'Read and write'],
  ['profile', ['read'], 'Read only'],
  ['profile', [], 'No access'],
  ['owner', [], 'Owner'],
] as const)('a token of role %s with %j: %s', (role, grants, label) => {
  expect(accessLabel({ role, grants: [...grants] })).toBe(label);
});

const USED = '2026-12-09T01:00:00Z';
// A null firstRead and an absent one differ: with no last use, null means 'unused' and absent
// means 'unknown'. Revocation wins over any use.
test.each([
  [{ revokedAt: USED, lastUsedAt: USED, firstRead: null }, 'revoked'],
  [{ revokedAt: null, lastUsedAt: USED, firstRead: { at: USED, tool: 'sites_find' } }, 'verified'],
  [{ revokedAt: null, lastUsedAt: USED }, 'attempted'],
  [{ revokedAt: null, lastUsedAt: null, firstRead: null }, 'unused'],
  [{ revokedAt: null, lastUsedAt: null }, 'unknown'],
] as const)('a token with %j is %s', (token, state) => {
  expect(readState(token, false)).toBe(state);
});

const TOKENS = [{ id: 'profile-1', label: 'Laptop' }];
// The agent's name comes from the matching token, else from the client name or the actor. A failed
// call that needed a grant reports the grant and not its 3 ms, and the owner's calls give null.
test.each([
  ['profile-1', 'ok', { clientName: 'codex-cli', durationMs: 38 }, { agent: 'Laptop', detail: '38 ms' }],
  ['gone', 'ok', { clientName: 'codex-cli', durationMs: 1.5 }, { agent: 'Codex', detail: null }],
  ['profile:t3 code', 'ok', null, { agent: 'T3 Code', detail: null }],
  [
    'gone',
    'error',
    { clientName: 'x', requiredGrant: 'write', durationMs: 3 },
    { agent: 'MCP client', detail: 'Requires write access' },
  ],
  ['owner', 'ok', { durationMs: 3 }, null],
] as const)('a call by %s (%s) with %j', (actor, status, payload, call) => {
  expect(clientFor({ actor, status, payloadJson: JSON.stringify(payload) }, TOKENS)).toEqual(call);
});
