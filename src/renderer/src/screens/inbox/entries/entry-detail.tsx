import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { nameFailures } from '../../../components/format/name-failures.ts';
import { Disclosure } from '../../../components/pieces/disclosure.tsx';

/** Longer lists of missing days would fill the Inbox. */
const MOST_COVERAGE = 210;

/** What happened, in the service's words. */
export function EntryDetail({ kind, detail }: Pick<InboxEntry, 'kind' | 'detail'>) {
  if (!detail) return null;
  if (kind === 'gsc_coverage' && detail.length > MOST_COVERAGE)
    return (
      <Disclosure summary="View coverage details">
        <p>{detail}</p>
      </Disclosure>
    );
  return <p>{kind === 'site_unreachable' ? nameFailures(detail) : detail}</p>;
}
