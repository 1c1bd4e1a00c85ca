import type { Handlers } from '../server/handler.ts';

export const queryHandlers = {
  'query.execute': (query, { queries }, caller) => queries.run(query, caller),
} satisfies Partial<Handlers>;
