/*
 * Loads the two sets of data behind the AI visibility view and hands them to its sections. One
 * call feeds the citation history and the answers, the other the crawler rules and the AI
 * Overviews, so either can fail while the sections of the other still show their data.
 */
import { History } from 'lucide-react';
import { inWords } from '../../../bridge/in-words.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { Skeleton } from '../../../components/pieces/skeleton.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import { LensError } from '../lens-error.tsx';
import type { LensProps } from '../lenses.ts';
import styles from './ai-visibility-lens.module.css';
import { Answers } from './answers/answers.tsx';
import { CitationHistory } from './citations/citation-history.tsx';
import { CrawlerAccess } from './crawler-access.tsx';
import { AiOverviews } from './overviews/ai-overviews.tsx';

/** What AI assistants and AI searches make of the site, from what is stored of them. */
export function AiVisibilityLens({ siteUid }: LensProps) {
  // Both calls name 'visibility' and 'runs' as domains that outdate them; 'spend' concerns only
  // this one, and 'ranks' only the next.
  const answers = useCall(
    'visibility.list',
    { siteUid },
    { siteUid, invalidateDomains: ['visibility', 'runs', 'spend'] },
  );
  const surfaces = useCall(
    'site.aiVisibility',
    { siteUid },
    { siteUid, invalidateDomains: ['ranks', 'runs', 'visibility'] },
  );
  // The history starts as a skeleton and is replaced once there are answers; the flag tells the
  // hook which of the two is showing.
  const historyPlace = useUsualHeight('citation history', 385, answers.data !== undefined);

  // Given to the answers section, whose one reload button thereby refreshes both calls.
  function reload() {
    answers.reload();
    surfaces.reload();
  }
  // The history is left out only if its call failed with no data at all. With older data at hand,
  // the error banner and the history show together.
  return (
    <section aria-label="AI visibility" className={styles.lens}>
      {answers.error && <Banner tone="fail">{inWords(answers.error)}</Banner>}
      {surfaces.error && (
        <LensError
          what="crawler rules, AI Overview checks or Bing figures"
          message={inWords(surfaces.error)}
          onRetry={surfaces.reload}
        />
      )}
      {!(answers.error && !answers.data) && (
        <div {...historyPlace}>
          {answers.data ? (
            <CitationHistory siteUid={siteUid} samples={answers.data.samples} stale={answers.stale} />
          ) : (
            <Section icon={History} title="Citation history">
              <Skeleton lines={6} />
            </Section>
          )}
        </div>
      )}
      <Answers siteUid={siteUid} query={answers} onReload={reload} />
      <CrawlerAccess siteUid={siteUid} query={surfaces} />
      <AiOverviews siteUid={siteUid} query={surfaces} />
    </section>
  );
}
