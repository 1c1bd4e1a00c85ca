import { compactStores } from '../backup/compact-stores.ts';
import type { Handlers } from '../server/handler.ts';

export const maintenanceHandlers = {
  'maintenance.compact': (input, service) => compactStores(service, input),
} satisfies Partial<Handlers>;
