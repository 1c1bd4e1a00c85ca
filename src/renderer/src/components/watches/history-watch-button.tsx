import { Bookmark, BookmarkCheck } from 'lucide-react';
import { IconButton } from '../pieces/button.tsx';
import styles from './history-watch-button.module.css';
import { safePath } from './safe-path.ts';
import { MAX_QUERY_LENGTH, useSiteWatches, type WatchKind } from './use-site-watches.ts';

interface HistoryWatchButtonProps {
  siteUid: string;
  /** Absent until it is known. */
  siteUrl: string | undefined;
  kind: WatchKind;
  value: string;
}

/** Bookmarks a page or search where its figures are shown. Absent for what can't be watched. */
export function HistoryWatchButton({ siteUid, siteUrl, kind, value }: HistoryWatchButtonProps) {
  const { data, pending, error, change } = useSiteWatches(siteUid);
  const watched = kind === 'page' ? safePath(value, siteUrl) : value;
  if (!data || !watched || (kind === 'query' && watched.length > MAX_QUERY_LENGTH)) return null;
  const isActive = data.items.some((item) => item.kind === kind && item.value === watched);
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
      {error && (
        <span role="alert" className="small down">
          {error}
        </span>
      )}
    </span>
  );
}
