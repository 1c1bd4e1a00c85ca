import { TOKEN_PREFIX_OWNER, TOKEN_PREFIX_PROFILE } from '#shared/brand.ts';
import type { AgentProfileSummary } from '#shared/daemon-registry/outputs/agent-tokens.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';

const HIDDEN = '••••';
const SHOWN_OF_NEW_TOKEN = 10;

export function agentTokenHandlers(daemon: Daemon) {
  return {
    'mcp.tokens.list': async () => {
      const { profiles, mcpAddress } = await daemon.call('mcp.tokens.list');
      return { tokens: profiles.map(toToken), mcpAddress };
    },
    'mcp.tokens.create': async ({ label, access }) => {
      const { profile, token } = await daemon.call('mcp.tokens.create', {
        name: label,
        grants: access === 'read_write' ? ['read', 'write'] : ['read'],
      });
      const shown = token.slice(0, SHOWN_OF_NEW_TOKEN);
      return { token: { ...toToken(profile), prefix: shown + HIDDEN }, rawToken: token };
    },
    'mcp.tokens.revoke': async ({ id }) => daemon.call('mcp.tokens.revoke', { profileId: id }),
  } satisfies Partial<AppHandlers>;
}

function toToken(profile: AgentProfileSummary) {
  const isOwner = profile.grants.includes('owner');
  return {
    id: profile.profile_id,
    label: profile.name,
    role: isOwner ? ('owner' as const) : ('profile' as const),
    grants: profile.grants,
    prefix: (isOwner ? TOKEN_PREFIX_OWNER : TOKEN_PREFIX_PROFILE) + HIDDEN,
    createdAt: profile.created_at,
    lastUsedAt: profile.last_used_at ?? null,
    ...given({ firstRead: profile.first_read }),
    revokedAt: profile.revoked_at,
  };
}
