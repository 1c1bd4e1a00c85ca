import { useCall } from '../../bridge/use-call.ts';

/** All sites with their names and what they have. */
export function usePortfolio() {
  return useCall('portfolio.list', { group: 'all' }, { invalidateDomains: ['sites', 'runs'] });
}
