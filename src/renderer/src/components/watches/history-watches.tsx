import { Bookmark, BookmarkCheck } from 'lucide-react';
import { createContext, type ReactNode, useContext } from 'react';
import { IconButton } from '../pieces/button.tsx';
import styles from './history-watches.module.css';
import { safePath } from './safe-path.ts';
import { MAX_QUERY_LENGTH, useSiteWatches, type WatchesHandle, type WatchKind } from './use-site-watches.ts';

interface HistoryWatchesValue extends WatchesHandle {
  siteUrl: string | undefined;
}

const HistoryWatches = createContext<HistoryWatchesValue | null>(null);

interface HistoryWatchProviderProps {
  siteUid: string;
  siteUrl: string | undefined;
  children: ReactNode;
}

/** Reads a site's watches once for all the bookmarks within. */
export function HistoryWatchProvider({ siteUid, siteUrl, children }: HistoryWatchProviderProps) {
  const watches = useSiteWatches(siteUid);
  return <HistoryWatches value={{ ...watches, siteUrl }}>{children}</HistoryWatches>;
}

interface HistoryWatchButtonProps {
  kind: WatchKind;
  value: string;
}

/** Bookmarks a page or search where its figures are shown. Absent for what can't be watched. */
export function HistoryWatchButton({ kind, value }: HistoryWatchButtonProps) {
  const watches = useContext(HistoryWatches);
  const watched = kind === 'page' ? safePath(value, watches?.siteUrl) : value;
  if (!watches?.data || !watched || (kind === 'query' && watched.length > MAX_QUERY_LENGTH)) return null;
  const { data, pending, error, change } = watches;
  const isActive = data.items.some((item) => item.kind === kind && item.value === watched);
  const isFailed = error?.kind === kind && error.value === watched;
  return (
    <span className={styles.bookmark}>
      <IconButton
        icon={isActive ? BookmarkCheck : Bookmark}
        size="small"
        label={`${isActive ? 'Stop watching' : 'Watch'} ${kind} ${value}`}
        aria-pressed={isActive}
        disabled={pending && 'This is being saved.'}
        onClick={() => change(kind, watched, !isActive)}
      />
      {isFailed && (
        <span role="alert" className="small down">
          {error.error}
        </span>
      )}
    </span>
  );
}
