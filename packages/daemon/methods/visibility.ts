import type { Handlers } from '../server/handler.ts';
import { siteAnswers } from '../visibility/site-answers.ts';

export const visibilityHandlers = {
  'visibility.list': (input, service) => siteAnswers(service, input),
} satisfies Partial<Handlers>;
