import type { Handlers } from '../server/handler.ts';

export const queryHandlers = {
  'query.execute': (query, { queries }) => queries.run(query),
} satisfies Partial<Handlers>;
