import { clearEstimate, openEstimates } from '../paid/open-estimates.ts';
import type { Handlers } from '../server/handler.ts';

export const spendHandlers = {
  'spend.estimates': (_input, service) => openEstimates(service),
  'spend.clearEstimate': ({ ledgerId }, service) => clearEstimate(service, ledgerId),
} satisfies Partial<Handlers>;
