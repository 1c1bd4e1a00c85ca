import type { z } from 'zod';
import type { workOrderKindSchema } from '../daemon-registry/primitives.ts';

/** The playbook that an order of each kind follows, unless another is named. */
export const DEFAULT_PLAYBOOKS: Readonly<Record<z.infer<typeof workOrderKindSchema>, string>> = {
  page_refresh: 'page-refresh',
  local_service: 'local-service',
  local_suburb: 'local-suburb',
  consolidation_redirect: 'consolidation-redirect',
  technical_repair: 'technical-repair',
  app_landing: 'app-landing',
  new_content: 'editorial-commercial',
};
