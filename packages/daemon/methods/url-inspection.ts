import { listInspections, runInspection } from '../live-checks/run-inspections.ts';
import type { Handlers } from '../server/handler.ts';

export const urlInspectionHandlers = {
  'urlInspection.run': (pages, service) => runInspection(service, pages),
  'urlInspection.list': (filter, service) => ({ inspections: listInspections(service, filter) }),
} satisfies Partial<Handlers>;
