import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { get, run } from '../query.ts';
import { joinWrites, writeTx } from '../write-tx.ts';
import { type MintedToken, mintBearerToken } from './bearer-token.ts';
import type { ControlStore } from './control-store.ts';
import { updateTransitionPhase } from './generation-transitions.ts';

/** What the workspace is and which of its generations is in use; every other store answers to it. */
export interface WorkspaceAuthority {
  id: 1;
  workspace_id: string;
  active_generation_id: string;
  /** Raised by one at every switch of the active generation. */
  service_epoch: number;
  owner_verifier: string;
  created_at: string;
}

export interface EnsuredAuthority {
  authority: WorkspaceAuthority;
  /** Present only when the workspace was created by this call; it exists nowhere else. */
  mintedOwnerToken?: string;
}

/** The workspace's authority, made now if the workspace is new. */
export function ensureAuthority(control: ControlStore, initialGenerationId = 'g0001'): EnsuredAuthority {
  const existing = getAuthority(control);
  if (existing) return { authority: existing };
  const { token, verifier } = mintBearerToken('owner');
  const authority = writeTx(
    control.db,
    () =>
      get<WorkspaceAuthority>(
        control.db,
        `INSERT INTO workspace_authority (id, workspace_id, active_generation_id, service_epoch, owner_verifier,
           created_at)
         VALUES (1, :workspaceId, :initialGenerationId, 1, :verifier, :now)
         RETURNING *`,
        { workspaceId: uuidv7(), initialGenerationId, verifier, now: isoUtcNow() },
      )!,
  );
  return { authority, mintedOwnerToken: token };
}

export function getAuthority({ db }: ControlStore): WorkspaceAuthority | null {
  return get(db, 'SELECT * FROM workspace_authority WHERE id = 1');
}

/** Moves the workspace to another generation, unless it has moved since the caller last looked. */
export function switchActiveGeneration(
  control: ControlStore,
  expected: Pick<WorkspaceAuthority, 'active_generation_id' | 'service_epoch'>,
  targetGenerationId: string,
  transitionId?: string,
): WorkspaceAuthority {
  return joinWrites(control.db, () => {
    const authority = get<WorkspaceAuthority>(
      control.db,
      `UPDATE workspace_authority
       SET active_generation_id = :targetGenerationId, service_epoch = service_epoch + 1
       WHERE id = 1 AND active_generation_id = :expectedGenerationId AND service_epoch = :expectedEpoch
       RETURNING *`,
      {
        targetGenerationId,
        expectedGenerationId: expected.active_generation_id,
        expectedEpoch: expected.service_epoch,
      },
    );
    if (!authority) throw new AppError('conflict', 'Workspace authority changed during generation switch.');
    if (transitionId !== undefined) updateTransitionPhase(control, transitionId, 'switched');
    return authority;
  });
}

/**
 * Replaces the owner's token; the old one stops working at once. The window and the command line need no token: whoever
 * comes over the socket is the owner.
 */
export function rotateOwnerToken({ db }: ControlStore): MintedToken {
  const minted = mintBearerToken('owner');
  const changed = writeTx(db, () =>
    run(db, 'UPDATE workspace_authority SET owner_verifier = :verifier WHERE id = 1', {
      verifier: minted.verifier,
    }),
  );
  if (changed === 0) throw new AppError('storage_unavailable', 'Workspace authority row is missing.');
  return minted;
}
