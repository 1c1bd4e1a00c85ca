import type { ReactNode } from 'react';
import { inWords } from '../../bridge/in-words.ts';
import { FailedState } from './section-state.tsx';
import { Skeleton } from './skeleton.tsx';
import { UnreadBanner } from './unread-banner.tsx';

/** What is known of something read from the service, as `useCall` gives it. */
export interface Query<Data> {
  data?: Data;
  error?: { message: string; next?: string };
  reload(): void;
}

interface AnswerProps<Data> {
  query: Query<Data>;
  /** Titles a failure: "The release log could not be read" */
  unread: string;
  /** Stands there until the first answer; as high as that will be. */
  loading?: ReactNode;
  children(data: Data): ReactNode;
}

/** The last good answer, whatever became of later tries; before the first one, what there is to say instead. */
export function Answer<Data>({ query, unread, loading = <Skeleton />, children }: AnswerProps<Data>) {
  const { data, error, reload } = query;
  if (data === undefined)
    return error ? <FailedState title={unread} error={error} onRetry={reload} /> : loading;
  return (
    <>
      {error && (
        <UnreadBanner retry="Try again" onRetry={reload}>
          {inWords(error)}
        </UnreadBanner>
      )}
      {children(data)}
    </>
  );
}
