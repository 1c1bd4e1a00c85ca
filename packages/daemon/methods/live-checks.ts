import { listInspections, runInspection } from '../live-checks/run-inspections.ts';
import type { Handlers } from '../server/handler.ts';
import { verifyPage } from '../work-orders/trail/verify-page.ts';

export const liveCheckHandlers = {
  'canary.verify': (page, service) => verifyPage(service, page),
  'urlInspection.run': (pages, service) => runInspection(service, pages),
  'urlInspection.list': (filter, service) => ({ inspections: listInspections(service, filter) }),
} satisfies Partial<Handlers>;
