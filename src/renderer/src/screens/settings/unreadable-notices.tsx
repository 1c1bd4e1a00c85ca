import { inWords } from '../../bridge/in-words.ts';
import type { Query } from '../../components/pieces/answer.tsx';
import { UnreadBanner } from '../../components/pieces/unread-banner.tsx';

interface UnreadableNoticesProps {
  /** "the possible charges", and what reads them */
  items: readonly { what: string; query: Query<unknown> }[];
}

/** Tells of what was never read, so that the empty list or form below is not taken for the truth. */
export function UnreadableNotices({ items }: UnreadableNoticesProps) {
  return items.map(
    ({ what, query }) =>
      query.error &&
      query.data === undefined && (
        <UnreadBanner key={what} retry="Try again" onRetry={query.reload}>
          Could not read {what}: {inWords(query.error)}
        </UnreadBanner>
      ),
  );
}
