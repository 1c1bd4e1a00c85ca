import { inWords } from '../../../bridge/in-words.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { UnreadBanner } from '../../../components/pieces/unread-banner.tsx';
import type { LensProps } from '../lenses.ts';
import { useDraftWorkOrder } from '../work-orders/work-order-draft.ts';
import { useWorkspace } from '../workspace.ts';
import styles from './evidence.module.css';
import { Evidence } from './evidence.tsx';
import { useInvestigation } from './use-investigation.ts';

/** Did the site lose clicks lately, where, and to what? */
export function InvestigationLens({ siteUid }: LensProps) {
  const { opportunityUrl, focusNonce, onOpenSiteSettings } = useWorkspace();
  const draftWorkOrder = useDraftWorkOrder();
  const { data: report, error, loading, stale, reload } = useInvestigation(siteUid);

  function content() {
    if (error) {
      return (
        <UnreadBanner retry="Retry" onRetry={reload}>
          Could not load this investigation. {inWords(error)}
        </UnreadBanner>
      );
    }
    if (!report) {
      return <p role="status">{stale ? 'Waiting for the local service…' : 'Reading search history…'}</p>;
    }
    if (!report.property) {
      return (
        <EmptyState
          title="Link Search Console to investigate changes"
          action={<Button onClick={onOpenSiteSettings}>Open site settings</Button>}
        >
          Compare your site’s Google clicks, pages and searches against the previous period.
        </EmptyState>
      );
    }
    return (
      <Evidence
        // Another comparison begins with its own first page.
        key={[report.property, report.days, report.dataThrough, opportunityUrl, focusNonce].join(' ')}
        report={report}
        initialUrl={opportunityUrl}
        onDraft={stale ? null : draftWorkOrder}
      />
    );
  }
  return (
    <section aria-label="Search investigation" aria-busy={loading} className={styles.lens}>
      {content()}
    </section>
  );
}
