/*
 * Hands the page it is given to `verifyPage` and returns the answer.
 */
import type { Handlers } from '../server/handler.ts';
import { verifyPage } from '../work-orders/trail/verify-page.ts';

export const canaryHandlers = {
  'canary.verify': (page, service) => verifyPage(service, page),
} satisfies Partial<Handlers>;
