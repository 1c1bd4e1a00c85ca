import type { SavedWatch, SiteWatches } from '#shared/history/site-watches.ts';
import { useAct } from '../../acts/use-act.ts';
import { BridgeError } from '../../bridge/bridge-error.ts';
import { invoke } from '../../bridge/invoke.ts';
import { useCall } from '../../bridge/use-call.ts';

export type WatchKind = SavedWatch['kind'];

export interface WatchesHandle {
  /** Absent while the service is away: what it kept may have changed since. */
  data: SiteWatches | undefined;
  loading: boolean;
  /** A change is under way; others have to wait. */
  pending: boolean;
  /** Why the last change failed that was made from here. */
  error: string | null;
  /** Adds or removes a watch, and answers whether that was done. A pin makes a page the one that the Inbox reviews. */
  change: (kind: WatchKind, value: string, add: boolean, pin?: boolean) => Promise<boolean>;
  retry: () => void;
}

/** Searches are typed, not addresses. */
export const MAX_QUERY_LENGTH = 512;

const FAILED = 'Couldn’t update this watch. Reconnect and try again.';

/** The pages and searches that the owner follows on a site; with evidence also their latest two weeks. */
export function useSiteWatches(siteUid: string, includeEvidence = false): WatchesHandle {
  const read = useCall(
    'site.watches',
    { siteUid, includeEvidence },
    {
      enabled: siteUid !== '',
      siteUid,
      invalidateDomains: includeEvidence ? ['sites', 'runs'] : ['sites'],
    },
  );
  const { run, isBusy, error } = useAct(FAILED, { on: `watches ${siteUid}`, inPlace: true });
  const data = read.stale || read.error ? undefined : read.data;

  async function change(kind: WatchKind, value: string, add: boolean, pin = false): Promise<boolean> {
    if (!data) return false;
    const watch = { siteUid, kind, value, ...(pin && { pin }) };
    return run(() => invoke(add ? 'site.watchSave' : 'site.watchRemove', watch).catch(failInWords));
  }

  return {
    data,
    loading: read.loading && !read.stale,
    pending: isBusy,
    error,
    change,
    retry: read.reload,
  };
}

/** Only a refusal says more than that it failed. */
function failInWords(thrown: unknown): never {
  throw thrown instanceof BridgeError && thrown.code === 'invalid_input' ? thrown : new Error(FAILED);
}
