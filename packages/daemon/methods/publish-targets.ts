import { listTargets, removePublishTarget, savePublishTarget } from '../publishing/publish-targets.ts';
import type { Handlers } from '../server/handler.ts';

export const publishTargetHandlers = {
  'publishTargets.list': async (_input, service) => ({ targets: await listTargets(service) }),
  'publishTargets.save': async (input, service) => ({ target: await savePublishTarget(service, input) }),
  'publishTargets.delete': async ({ id }, service) => ({ deleted: await removePublishTarget(service, id) }),
} satisfies Partial<Handlers>;
