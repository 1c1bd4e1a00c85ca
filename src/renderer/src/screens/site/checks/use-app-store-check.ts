import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useWorkspace } from '../workspace.ts';
import { haloSummary } from './app-store-halo.ts';

/** The last answer stays with the site until another check succeeds. */
export function useAppStoreCheck(siteUid: string) {
  const { run, isBusy } = useAct('App Store Halo check failed.', { on: `app store ${siteUid}` });
  const notices = useNotices();
  const { keep } = useWorkspace();
  const check = () =>
    run(async () => {
      const appStoreHalo = await invoke('appStore.check', { siteUid });
      keep({ appStoreHalo });
      notices.tell(haloSummary(appStoreHalo));
    });
  return { check, isBusy };
}
