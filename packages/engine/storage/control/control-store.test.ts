/*
 * Exercises the control store's record functions against a real SQLite file, with a new store
 * opened for each test that needs one. Owner and agent tokens are followed from minting through
 * rotation or revocation by authenticating with them, and a generation switch is checked together
 * with the transition it advances. The remaining tests cover settings and the ordering and limits
 * of the purge and backup listings.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import {
  authenticateBearer,
  createAgentProfile,
  listProfiles,
  revokeProfile,
  rotateProfileToken,
} from './agent-profiles.ts';
import { ensureAuthority, getAuthority, rotateOwnerToken, switchActiveGeneration } from './authority.ts';
import { listBackupVerifications, recordBackupVerification } from './backup-verifications.ts';
import { hashToken, verifyTokenHash } from './bearer-token.ts';
import { ControlStore } from './control-store.ts';
import {
  listPendingTransitions,
  listTransitions,
  recordTransition,
  updateTransitionPhase,
} from './generation-transitions.ts';
import { listPurgeTombstones, recordPurgeTombstone } from './purge-tombstones.ts';
import { deleteConfig, getConfig, setConfig } from './service-config.ts';

/**
 * The close is registered with the running test, so the database handle is released even when an
 * expectation fails. Call it only from inside a test.
 */
function openControl(): ControlStore {
  const control = new ControlStore(join(temporaryFolder(), 'control.db'));
  onTestFinished(() => control.close());
  return control;
}

test('the owner gets one token when the workspace is made, and it works until it is replaced', () => {
  const control = openControl();
  const { authority, mintedOwnerToken } = ensureAuthority(control);
  // 32 random bytes are 256 bits; at 6 bits a character, unpadded base64url needs 43 characters
  // after the prefix.
  expect(mintedOwnerToken).toMatch(/^dml_o_[\w-]{43}$/);
  // The row already exists, so the other generation id is ignored and no token comes back.
  expect(ensureAuthority(control, 'g0009')).toEqual({ authority });
  const owner = { actorId: 'owner', kind: 'owner', grants: ['read', 'write', 'admin'], name: 'owner' };
  // Whitespace around a pasted token, here a space and a newline, must not keep it from matching.
  expect(authenticateBearer(control, ` ${mintedOwnerToken}\n`)).toEqual(owner);
  const { token } = rotateOwnerToken(control);
  // Rotation overwrites the one stored owner verifier, so the earlier token has nothing left to
  // match.
  expect(authenticateBearer(control, mintedOwnerToken!)).toBeNull();
  expect(authenticateBearer(control, token)).toEqual(owner);
  expect(authenticateBearer(control, ' ')).toBeNull();
});

test('a verifier matches in either letter case and only when whole', () => {
  const verifier = hashToken('token');
  expect(verifyTokenHash('token', verifier.toUpperCase())).toBe(true);
  // In turn: empty, 63 digits, 66 digits, and 64 characters that aren't all hex. Each must be
  // turned away by the format check, because timingSafeEqual throws on buffers of unequal length
  // instead of answering false.
  for (const damaged of ['', verifier.slice(1), `${verifier}00`, `zz${verifier.slice(2)}`]) {
    expect(verifyTokenHash('token', damaged)).toBe(false);
  }
});

test('an agent profile authenticates until it is revoked, and its name stays taken', () => {
  const control = openControl();
  const { profile, token } = createAgentProfile(control, 'Claude', ['read']);
  const actor = { actorId: profile.profile_id, kind: 'profile', grants: ['read'], name: 'Claude' };
  expect(authenticateBearer(control, token)).toEqual(actor);
  expect(() => createAgentProfile(control, 'Claude')).toThrow(
    'An agent token named "Claude" already exists.',
  );
  // Rotation keeps the profile's id, name and grants, so the new token yields the same actor. It
  // answers null for a revoked profile, as checked below.
  const rotated = rotateProfileToken(control, profile.profile_id)!;
  expect(authenticateBearer(control, token)).toBeNull();
  expect(authenticateBearer(control, rotated.token)).toEqual(actor);

  revokeProfile(control, profile.profile_id);
  expect(authenticateBearer(control, rotated.token)).toBeNull();
  expect(rotateProfileToken(control, profile.profile_id)).toBeNull();
  expect(() => createAgentProfile(control, 'Claude')).toThrow('names stay taken after a token is revoked.');
  // The revoked profile is still listed, which is why its name stays taken, and the listing leaves
  // out the verifier.
  expect(listProfiles(control)).toEqual([expect.not.objectContaining({ verifier: expect.anything() })]);
});

test('the active generation moves only from where the caller saw it, together with the transition', () => {
  const control = openControl();
  const { authority } = ensureAuthority(control);
  const { transition_id: id } = recordTransition(control, {
    kind: 'migration',
    sourceGenerationId: 'g0001',
    targetGenerationId: 'g0002',
    sourceSchema: 12,
    targetSchema: 13,
  });
  // The generation id matches but the epoch doesn't: 0 against the stored 1. The UPDATE finds no
  // row and the switch throws before it touches the transition, so both records must read as
  // before.
  expect(() => switchActiveGeneration(control, { ...authority, service_epoch: 0 }, 'g0002', id)).toThrow(
    'Workspace authority changed during generation switch.',
  );
  expect(getAuthority(control)).toEqual(authority);
  expect(listPendingTransitions(control)).toEqual([expect.objectContaining({ phase: 'staged' })]);

  // With the epoch as it was read, the switch succeeds, raises it from 1 to 2 and moves the
  // transition to 'switched' in the same write.
  const switched = switchActiveGeneration(control, authority, 'g0002', id);
  expect(switched).toEqual({ ...authority, active_generation_id: 'g0002', service_epoch: 2 });
  expect(listPendingTransitions(control)).toEqual([expect.objectContaining({ phase: 'switched' })]);
  updateTransitionPhase(control, id, 'failed', { errorClass: 'target_invalid' });
  // This call passes no errorClass, so ifnull keeps 'target_invalid' from the call before while
  // the hash is filled in.
  updateTransitionPhase(control, id, 'complete', { targetSha256: 'ab' });
  expect(listPendingTransitions(control)).toEqual([]);
  expect(listTransitions(control, 1)).toEqual([
    expect.objectContaining({ phase: 'complete', target_sha256: 'ab', error_class: 'target_invalid' }),
  ]);
});

test('settings are replaced, and an empty value is a value', () => {
  const control = openControl();
  setConfig(control, 'timezone', 'Australia/Perth');
  // The second write replaces the first under the same key. Reading must then give the empty
  // string, as null is kept for a key that isn't there.
  setConfig(control, 'timezone', '');
  expect(getConfig(control, 'timezone')).toBe('');
  deleteConfig(control, 'timezone');
  expect(getConfig(control, 'timezone')).toBeNull();
});

test('purges and backup checks are listed newest first, for one workspace or all, within limits', () => {
  const control = openControl();
  // The older day goes in first, so a listing in insertion order would fail the newest-first
  // check.
  for (const [workspaceId, day] of [
    ['one', '2026-12-07'],
    ['two', '2026-12-08'],
  ] as const) {
    recordPurgeTombstone(control, { workspaceId, targetKind: 'site', targetId: day, purgedAt: day });
    recordBackupVerification(control, {
      workspaceId,
      kind: 'export',
      archiveName: 'a.drumel-backup',
      archiveSha256: '',
      manifestSha256: '',
      status: 'ok',
      detail: { files: 3 },
      verifiedAt: day,
    });
  }
  const workspaces = (rows: { workspace_id: string }[]) => rows.map((row) => row.workspace_id);
  // Both listings take the same options and must treat them alike.
  for (const list of [listPurgeTombstones, listBackupVerifications]) {
    expect(workspaces(list(control))).toEqual(['two', 'one']);
    // A limit above the maximum is cut down without an error, and the filter still leaves one row.
    expect(workspaces(list(control, { workspaceId: 'one', limit: 5000 }))).toEqual(['one']);
    // A limit of 0 is raised to 1, so the newest row comes back rather than none.
    expect(workspaces(list(control, { limit: 0 }))).toEqual(['two']);
  }
  expect(listBackupVerifications(control)[0]).toMatchObject({ detail_json: '{"files":3}' });
  // These are the defaults for a purge recorded without an actor or a manifest.
  expect(listPurgeTombstones(control)[0]).toMatchObject({ actor_id: 'system', manifest_json: '{}' });
});
