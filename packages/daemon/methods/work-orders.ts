import { actorOf } from '../server/caller.ts';
import type { Handlers } from '../server/handler.ts';
import { answerQuestion } from '../work-orders/answer-question.ts';

export const workOrderHandlers = {
  'workOrders.answer': (input, service, caller) => answerQuestion(service, input, actorOf(caller)),
} satisfies Partial<Handlers>;
