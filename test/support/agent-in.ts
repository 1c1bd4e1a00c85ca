import type { AgentCaller } from '#daemon/caller.ts';
import { createAgentProfile } from '#engine/storage/control/agent-profiles.ts';
import type { DaemonInput, DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { World } from '../world/world.ts';

/** An agent with a token of its own, which calls the service's methods as its tools do. */
export function agentIn({ service }: Pick<World, 'service'>, name: string) {
  const grants = ['read', 'write'];
  const { profile } = createAgentProfile(service.context.stores.control, name, grants);
  const caller: AgentCaller = { role: 'profile', profileId: profile.profile_id, name, grants };
  return {
    id: caller.profileId,
    caller,
    call: <Method extends DaemonMethod>(method: Method, input: DaemonInput<Method>) =>
      service.dispatcher.dispatch(method, input, caller) as Promise<DaemonOutput<Method>>,
  };
}
