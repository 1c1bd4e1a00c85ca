import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import { getAuthority } from './authority.ts';
import { mintBearerToken, verifyTokenHash } from './bearer-token.ts';
import type { ControlStore } from './control-store.ts';

/** A named token for a coding agent. Its name stays taken for good. */
export interface AgentProfile {
  profile_id: string;
  name: string;
  verifier: string;
  grants_json: string;
  revoked_at: string | null;
  created_at: string;
}

export interface IssuedToken {
  profile: AgentProfile;
  /** Handed out once and never stored. */
  token: string;
}

/** Who a bearer token speaks for. */
export interface Actor {
  actorId: string;
  kind: 'owner' | 'profile';
  grants: string[];
  name: string;
}

export function createAgentProfile(
  { db }: ControlStore,
  name: string,
  grants: readonly string[] = ['read', 'write'],
): IssuedToken {
  const { token, verifier } = mintBearerToken('profile');
  const profile = writeTx(db, () => {
    assertNameIsFree(db, name);
    return get<AgentProfile>(
      db,
      `INSERT INTO agent_profile (profile_id, name, verifier, grants_json, created_at)
       VALUES (:profileId, :name, :verifier, :grants, :now)
       RETURNING *`,
      { profileId: uuidv7(), name, verifier, grants: JSON.stringify(grants), now: isoUtcNow() },
    )!;
  });
  return { profile, token };
}

/**
 * Replaces a live profile's token, so that the old one stops working; null when there is no such profile. The service
 * issues no second token: `createAgentProfile` makes a new profile, and `revokeProfile` ends the old one.
 */
export function rotateProfileToken({ db }: ControlStore, profileId: string): IssuedToken | null {
  const { token, verifier } = mintBearerToken('profile');
  const profile = writeTx(db, () =>
    get<AgentProfile>(
      db,
      `UPDATE agent_profile SET verifier = :verifier WHERE profile_id = :profileId AND revoked_at IS NULL
       RETURNING *`,
      { profileId, verifier },
    ),
  );
  return profile && { profile, token };
}

export function revokeProfile({ db }: ControlStore, profileId: string): void {
  writeTx(db, () =>
    run(db, 'UPDATE agent_profile SET revoked_at = :now WHERE profile_id = :profileId', {
      profileId,
      now: isoUtcNow(),
    }),
  );
}

export function isRevoked({ db }: ControlStore, profileId: string): boolean {
  const sql = 'SELECT 1 FROM agent_profile WHERE profile_id = :profileId AND revoked_at IS NOT NULL';
  return get(db, sql, { profileId }) !== null;
}

/** For a restored copy, whose tokens may have been revoked since it was made. Answers how many were live. */
export function revokeAllProfiles({ db }: ControlStore, now: string): number {
  return writeTx(db, () =>
    run(db, 'UPDATE agent_profile SET revoked_at = :now WHERE revoked_at IS NULL', { now }),
  );
}

/** Every profile, revoked ones included, newest first. */
export function listProfiles({ db }: ControlStore): Omit<AgentProfile, 'verifier'>[] {
  return all(
    db,
    `SELECT profile_id, name, grants_json, revoked_at, created_at FROM agent_profile
     ORDER BY created_at DESC, profile_id DESC`,
  );
}

/** The owner or the live profile that a bearer token belongs to, or null. */
export function authenticateBearer(control: ControlStore, rawToken: string): Actor | null {
  const token = rawToken.trim();
  if (token === '') return null;
  const authority = getAuthority(control);
  if (authority && verifyTokenHash(token, authority.owner_verifier)) {
    return { actorId: 'owner', kind: 'owner', grants: ['read', 'write', 'admin'], name: 'owner' };
  }
  const live = all<AgentProfile>(control.db, 'SELECT * FROM agent_profile WHERE revoked_at IS NULL');
  const profile = live.find(({ verifier }) => verifyTokenHash(token, verifier));
  if (!profile) return null;
  const { profile_id: actorId, grants_json, name } = profile;
  return { actorId, kind: 'profile', grants: JSON.parse(grants_json), name };
}

/** The hashes of all tokens that work, for whoever has many texts to look at. */
export function workingTokenHashes(control: ControlStore): ReadonlySet<string> {
  const sql = 'SELECT verifier FROM agent_profile WHERE revoked_at IS NULL';
  const profiles = all<Pick<AgentProfile, 'verifier'>>(control.db, sql);
  const owner = getAuthority(control)?.owner_verifier ?? [];
  return new Set(profiles.map(({ verifier }) => verifier).concat(owner));
}

function assertNameIsFree(db: ControlStore['db'], name: string): void {
  const holder = get<Pick<AgentProfile, 'revoked_at'>>(
    db,
    'SELECT revoked_at FROM agent_profile WHERE name = :name',
    { name },
  );
  if (!holder) return;
  const message =
    holder.revoked_at === null
      ? `An agent token named "${name}" already exists.`
      : `A revoked agent token was named "${name}", and names stay taken after a token is revoked.`;
  throw new AppError('conflict', message, { field: 'name' }, 'Choose a different name for the new token.');
}
