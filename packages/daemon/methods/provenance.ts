import { metricProvenance } from '../evidence/metric-provenance.ts';
import type { Handlers } from '../server/handler.ts';

export const provenanceHandlers = {
  'provenance.inspect': (figure, { stores }) => metricProvenance(stores.workspace, figure),
} satisfies Partial<Handlers>;
