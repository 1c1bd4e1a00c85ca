import { inWords } from '../../../bridge/in-words.ts';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';

/** The sites of the workspace, as far as they are known to be all there are. */
export function useSiteList() {
  const { data, error, stale, reload } = usePortfolio();
  const problem =
    (error && inWords(error)) ?? (stale && data ? 'The last site list may be out of date.' : null);
  return { sites: data?.rows ?? [], count: problem ? null : (data?.rows.length ?? null), problem, reload };
}
