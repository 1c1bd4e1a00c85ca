import { listTriage } from '../inbox/list-inbox.ts';
import type { Handlers } from '../server/handler.ts';

export const triageHandlers = {
  'triage.list': (input, service) => listTriage(service, input),
} satisfies Partial<Handlers>;
