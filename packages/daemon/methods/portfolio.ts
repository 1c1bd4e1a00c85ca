/*
 * Answers a portfolio request by handing its filter straight to listPortfolio.
 */
import { listPortfolio } from '../portfolio/list-portfolio.ts';
import type { Handlers } from '../server/handler.ts';

export const portfolioHandlers = {
  'portfolio.list': (filter, service) => listPortfolio(service, filter),
} satisfies Partial<Handlers>;
