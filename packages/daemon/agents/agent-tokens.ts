/*
 * Lists, creates and revokes the tokens with which agents reach the service. Profiles live in the
 * control store, while what their agents did is read from the workspace store; both are merged
 * into one summary for the app. Revoking reaches further than the profile: it also ends the leases
 * held under the token and the open MCP sessions.
 */
import { READ_TOOLS } from '#engine/mcp/read-tools.ts';
import {
  type AgentProfile,
  createAgentProfile,
  listProfiles,
  revokeProfile,
} from '#engine/storage/control/agent-profiles.ts';
import { type McpProfileActivity, mcpProfileActivity } from '#engine/storage/workspace/agent-activity.ts';
import { endLeasesOfToken } from '#engine/storage/workspace/work-order-claims.ts';
import type { AgentProfileSummary } from '#shared/daemon-registry/outputs/agent-tokens.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { ServiceContext, Stored } from '../service-context.ts';

/** Every token ever made, with what its agent did with it. */
export function listAgentTokens({ stores }: Stored): AgentProfileSummary[] {
  const profiles = listProfiles(stores.control);
  const ids = profiles.map(({ profile_id }) => profile_id);
  // Asked once for all profiles together. A profile without an entry in the result gets a summary
  // with empty usage fields.
  const activity = mcpProfileActivity(stores.workspace, ids, READ_TOOLS);
  return profiles.map((profile) => summary(profile, activity.get(profile.profile_id)));
}

/** The token's text is in this answer and nowhere else. */
export function createAgentToken(
  { stores }: Stored,
  name: string,
  grants: readonly string[] | undefined,
): { profile: AgentProfileSummary; token: string } {
  // Trimmed before the check, so a name of spaces alone is refused, and the stored name has no
  // spaces around it.
  const label = name.trim();
  if (label === '') throw new AppError('invalid_input', 'The token needs a name.', { field: 'name' });
  const { profile, token } = createAgentProfile(stores.control, label, grants);
  return { profile: summary(profile, undefined), token };
}

export async function revokeAgentToken({ stores, mcp }: ServiceContext, profileId: string): Promise<void> {
  // Looked up first, so that an unknown id ends in not_found before anything is changed.
  const profile = listProfiles(stores.control).find(({ profile_id }) => profile_id === profileId);
  if (!profile) throw new AppError('not_found', 'There is no such agent token.', { profileId });
  revokeProfile(stores.control, profileId);
  // Nobody can submit work for them any more, also not the same agent with a new token.
  endLeasesOfToken(stores.workspace, profileId);
  // Comes last, since it is the only step that waits. If it fails, the token is already revoked
  // and its leases have ended.
  await mcp.endSessionsOf(profileId);
}

/**
 * Picks the columns by name, which keeps the verifier out of the answer even if the given row
 * carries one. first_read needs both its time and its tool; with only one of them it is null.
 */
function summary(
  { profile_id, name, grants_json, revoked_at, created_at }: Omit<AgentProfile, 'verifier'>,
  activity: McpProfileActivity | undefined,
): AgentProfileSummary {
  return {
    profile_id,
    name,
    grants: JSON.parse(grants_json),
    revoked_at,
    created_at,
    last_used_at: activity?.last_used_at ?? null,
    first_read:
      activity?.first_read_at && activity.first_read_tool
        ? { at: activity.first_read_at, tool: activity.first_read_tool }
        : null,
  };
}
