import { metricProvenance } from '../evidence/metric-provenance.ts';
import { readEvidence } from '../evidence/read-evidence.ts';
import type { Handlers } from '../server/handler.ts';

export const evidenceHandlers = {
  'evidence.read': (window, service) => readEvidence(service, window),
  'provenance.inspect': (figure, { stores }) => metricProvenance(stores.workspace, figure),
} satisfies Partial<Handlers>;
