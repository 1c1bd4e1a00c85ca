/*
 * Lists the playbooks of a workspace and saves addenda to them; without a site, the list is asked
 * for with null.
 */
import type { Handlers } from '../server/handler.ts';
import { listPlaybooks, saveAddendum } from '../work-orders/playbooks.ts';

export const playbookHandlers = {
  'playbooks.list': (input, { stores }) => ({
    playbooks: listPlaybooks(stores.workspace, input?.siteUid ?? null),
  }),
  'playbooks.saveAddendum': (addendum, { stores }, caller) => {
    saveAddendum(stores.workspace, addendum, caller);
    return { ok: true };
  },
} satisfies Partial<Handlers>;
