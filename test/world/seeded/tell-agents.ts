import type { AgentCaller } from '#daemon/caller.ts';
import type { DaemonInput, DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import type { Story } from './story.ts';

/** The agent that does most of the work, known once it has its token. */
export interface Agents {
  name: string;
  profileId: () => string;
  actor: () => string;
}

/** The owner gives coding agents their tokens, and these look around and write things down. */
export function tellAgents(story: Story): Agents {
  const ids = new Map<string, string>();
  const token = (daysAgo: number, name: string, grants: ('read' | 'write')[]) =>
    story.on(daysAgo, '09:40', async () => {
      const { profile } = await story.owner('mcp.tokens.create', { name, grants });
      ids.set(name, profile.profile_id);
    });
  token(210, 'Old laptop', ['read']);
  token(118, 'Studio desktop', ['read', 'write']);
  token(37, 'Weekly review', ['read']);
  story.on(117, '17:00', () => story.owner('mcp.tokens.revoke', { profileId: ids.get('Old laptop')! }));

  const call = <Method extends DaemonMethod>(
    name: string,
    tool: string,
    method: Method,
    input: () => DaemonInput<Method>,
  ) => {
    const caller: AgentCaller = {
      role: 'profile',
      profileId: ids.get(name)!,
      name,
      grants: name === 'Weekly review' ? ['read'] : ['read', 'write'],
      tool,
      clientName: name === 'Weekly review' ? 'codex' : 'claude-code',
    };
    // One that is refused is part of the log too.
    return story.service.dispatcher.dispatch(method, input(), caller).catch(() => {});
  };
  const siteUid = (slug: string) => story.site(slug).site_uid;
  for (const daysAgo of [30, 23, 16, 9, 2]) {
    story.on(daysAgo, '08:00', () => call('Weekly review', 'sites_find', 'sites.list', () => undefined));
    story.on(daysAgo, '08:01', () =>
      call('Weekly review', 'portfolio_brief', 'alerts.list', () => ({ state: 'open' })),
    );
  }
  story.on(2, '08:02', () =>
    call('Weekly review', 'facts_save', 'facts.upsert', () => ({
      siteUid: siteUid('tidewell-plumbing'),
      factKey: 'rating',
      value: 4.8,
      sourceKind: 'site_facts_file',
    })),
  );
  story.on(5, '21:32', () =>
    call('Studio desktop', 'facts_list', 'facts.list', () => ({ siteUid: siteUid('ridgegum-tree-care') })),
  );
  story.minutesAgo(37, () =>
    call('Studio desktop', 'facts_save', 'facts.upsert', () => ({
      siteUid: siteUid('rosterwren'),
      factKey: 'price_pro',
      value: 'A$4 for each person and month',
      sourceKind: 'site_facts_file',
    })),
  );
  const name = 'Studio desktop';
  const profileId = () => ids.get(name)!;
  return { name, profileId, actor: () => `agent:${profileId()}` };
}
