import { importLegacy } from '../legacy-import/import-legacy.ts';
import type { Handlers } from '../server/handler.ts';

export const importHandlers = {
  'import.legacy': (input, service) => importLegacy(service, input),
} satisfies Partial<Handlers>;
