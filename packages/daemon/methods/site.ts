import type { Handlers } from '../server/handler.ts';

export const siteReportHandlers = {
  'site.history': (input, { storeWork, clock }) =>
    storeWork.read('siteHistory', { ...input, now: clock.now() }),
} satisfies Partial<Handlers>;
