/*
 * Lays out the cards for a site's facts, proof and decisions, each of which gets the same siteUid
 * and does its own reading and saving. The group itself passes no data down. DecisionLog stands in
 * a NoticeBoard of its own, apart from the cards above it.
 */
import { NoticeBoard } from '../../../acts/notice-board.tsx';
import type { SiteGroupProps } from '../group-components.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import { BusinessNumberCard } from './business-number-card.tsx';
import { JobHistoryForm } from './job-history-form.tsx';
import { LocalProofCard } from './local-proof-card.tsx';
import { DecisionLog } from './owner-records/decision-log.tsx';
import { useFacts } from './use-facts.ts';
import { VerifiedFactsCard } from './verified-facts-card.tsx';

/** What agents may claim about a business, and what they must not undo. */
export function SiteFactsGroup({ siteUid }: SiteGroupProps) {
  // Needed here just for UnreadableNotices, which takes the whole query; VerifiedFactsCard calls
  // the same hook for its rows.
  const facts = useFacts(siteUid);
  return (
    <>
      <UnreadableNotices items={[{ what: 'the facts and proof', query: facts }]} />
      <BusinessNumberCard siteUid={siteUid} />
      <JobHistoryForm siteUid={siteUid} />
      <VerifiedFactsCard siteUid={siteUid} />
      <LocalProofCard siteUid={siteUid} />
      <NoticeBoard>
        <DecisionLog siteUid={siteUid} />
      </NoticeBoard>
    </>
  );
}
