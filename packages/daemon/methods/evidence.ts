/*
 * Passes evidence.read on to readEvidence, with the input as the window.
 */
import { readEvidence } from '../evidence/read-evidence.ts';
import type { Handlers } from '../server/handler.ts';

export const evidenceHandlers = {
  'evidence.read': (window, service) => readEvidence(service, window),
} satisfies Partial<Handlers>;
