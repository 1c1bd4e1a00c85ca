import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { collectFinished } from '../../../components/paid/collect-finished.ts';

export const PROVIDER_FAILED = 'DataForSEO operation failed.';

/** One thing at a time is asked of the provider: a price, or the results that wait there. */
export function useProvider(siteUid: string) {
  const notices = useNotices();
  const { run, isBusy } = useAct(PROVIDER_FAILED, { on: `provider ${siteUid}` });
  return { run, collect: () => run(() => collectFinished(siteUid, notices)), isBusy };
}
