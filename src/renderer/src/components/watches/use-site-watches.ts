import { useState } from 'react';
import type { SavedWatch, SiteWatches } from '#shared/history/site-watches.ts';
import { BridgeError } from '../../bridge/bridge-error.ts';
import { invoke } from '../../bridge/invoke.ts';
import { useCall } from '../../bridge/use-call.ts';

export type WatchKind = SavedWatch['kind'];

/** A change to the watches: under way until it has an error. */
interface WatchWrite {
  siteUid: string;
  kind: WatchKind;
  value: string;
  error?: string;
}

export interface WatchesHandle {
  /** Absent while the service is away: what it kept may have changed since. */
  data: SiteWatches | undefined;
  loading: boolean;
  /** A change is under way; others have to wait. */
  pending: boolean;
  /** The last change, if it failed. */
  error: Required<WatchWrite> | null;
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
  const [lastWrite, setLastWrite] = useState<WatchWrite | null>(null);
  const write = lastWrite?.siteUid === siteUid ? lastWrite : null;
  const data = read.stale || read.error ? undefined : read.data;
  const pending = write !== null && write.error === undefined;

  async function change(kind: WatchKind, value: string, add: boolean, pin = false): Promise<boolean> {
    if (!data || pending) return false;
    const own = { siteUid, kind, value };
    setLastWrite(own);
    try {
      await invoke(add ? 'site.watchSave' : 'site.watchRemove', { ...own, ...(pin && { pin }) });
      setLastWrite(null);
      read.reload();
      return true;
    } catch (error) {
      const isRefused = error instanceof BridgeError && error.code === 'invalid_input';
      setLastWrite({ ...own, error: isRefused ? error.message : FAILED });
      return false;
    }
  }

  return {
    data,
    loading: read.loading && !read.stale,
    pending,
    error: write?.error === undefined ? null : { ...write, error: write.error },
    change,
    retry: read.reload,
  };
}
