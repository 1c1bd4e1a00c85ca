import { priceBatch } from '../paid/price/price-batch.ts';
import type { Handlers } from '../server/handler.ts';
import { importAnswer } from '../visibility/import-answer.ts';
import { siteAnswers } from '../visibility/site-answers.ts';

export const visibilityHandlers = {
  'visibility.runBatch': (input, service) => priceBatch(service, input),
  'visibility.importManual': (input, service) => importAnswer(service, input),
  'visibility.list': (input, service) => siteAnswers(service, input),
} satisfies Partial<Handlers>;
