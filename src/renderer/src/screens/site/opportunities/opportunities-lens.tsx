/*
 * Puts the opportunities of a site on one screen and ties the radar, the tables, the tools, the
 * keys and the inspector to one inspection. Selection runs through focus: moving by key focuses a
 * table row, and the row's own focus handler selects its entry. That makes the order of the rows
 * on the page part of the logic, since an entry's index is used to find its row. Drafting from the
 * keys, the tools or the inspector goes through the same function, always for the selected entry.
 */
import { useRef } from 'react';
import type { QuickWin } from '#bridge/records/site-opportunities.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { Section } from '../../../components/pieces/section.tsx';
import { Skeleton } from '../../../components/pieces/skeleton.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import { useOpportunities, useSite, useTimeline } from '../../../components/site/site-queries.ts';
import { AppStoreCard } from '../checks/app-store-card.tsx';
import { LensError } from '../lens-error.tsx';
import type { LensProps } from '../lenses.ts';
import { CompetitorHistory } from '../rivals/pages/competitor-history.tsx';
import { useDraftWorkOrder } from '../work-orders/work-order-draft.ts';
import { useWorkspace } from '../workspace.ts';
import { buildDraftFromInspectable } from './entries/build-draft.ts';
import { DetailInspector } from './inspector/detail-inspector.tsx';
import { Findings } from './lists/findings.tsx';
import { QuickWins } from './lists/quick-wins.tsx';
import styles from './opportunities-lens.module.css';
import { OpportunityTools } from './opportunity-tools.tsx';
import { OpportunityRadar } from './radar/opportunity-radar.tsx';
import { useInspection } from './use-inspection.ts';
import { useOpportunityKeys } from './use-opportunity-keys.ts';

/** What could bring more clicks, and what is wrong with the site's pages. Each entry can become a Work Order. */
export function OpportunitiesLens({ siteUid }: LensProps) {
  const { kept, focusNonce, workflowFocus, onOpenSiteSettings } = useWorkspace();
  const site = useSite(siteUid).data;
  const segments = useTimeline(siteUid, kept.range).data?.segments;
  const query = useOpportunities(siteUid);
  const inspection = useInspection(query.data, focusNonce);
  const { entries, index, selected, inspectorOpen, openInspector } = inspection;
  const draftWorkOrder = useDraftWorkOrder();
  const radarPlace = useUsualHeight('opportunity radar', 288, inspection.shown !== undefined);
  const lists = useRef<HTMLDivElement>(null);
  const inspector = useRef<HTMLElement>(null);

  // Falls back to the key while the timeline is still loading, or when it doesn't know the
  // segment.
  const segmentLabel = (key: string) => segments?.find(({ segment }) => segment === key)?.label ?? key;
  // Counts rows across the tables in page order: after 3 quick wins, place 3 is the first row of
  // the findings. This holds only while the tables stand in the order of the entries, and while no
  // other table among the lists has body rows with a tabindex. A place outside the rows gives no
  // row.
  const rowAt = (place: number) =>
    lists.current?.querySelectorAll<HTMLElement>('tbody > tr[tabindex]').item(place);

  // Stops at both ends and doesn't wrap: with 5 entries, a step down from index 4 stays at 4. The
  // scrolling is done apart from the focus, which would otherwise choose its own way to bring the
  // row into view.
  function move(steps: 1 | -1) {
    const row = rowAt(Math.min(entries.length - 1, Math.max(0, index + steps)));
    row?.scrollIntoView({ block: 'nearest' });
    // Which selects its entry.
    row?.focus({ preventScroll: true });
  }
  function draft() {
    // Without a selection nothing happens. The site may still be loading, so its address can be
    // undefined here.
    if (selected) draftWorkOrder(buildDraftFromInspectable(selected, site?.url));
  }
  function selectWin(win: QuickWin, inspects: boolean) {
    // Matched by identity, so the radar has to hand back the very object that an entry wraps; a
    // copy would find nothing, and the choice would be dropped.
    const entry = entries.find(({ item }) => item === win);
    if (entry) (inspects ? inspection.inspect : inspection.select)(entry);
  }
  // Gives the focus back to the selected row before closing. The inspector is removed from the
  // page when it closes, and a focus still inside it would be lost, along with the user's place in
  // the lists. A focus that is elsewhere is left alone.
  function closeInspector() {
    const row = rowAt(index);
    // A row far down has no cells before it is seen.
    if (inspector.current?.contains(document.activeElement)) (row?.querySelector('button') ?? row)?.focus();
    openInspector(false);
  }
  const toggleInspector = () => (inspectorOpen ? closeInspector() : openInspector(true));

  useOpportunityKeys(entries.length > 0, {
    onMove: move,
    onInspect() {
      // Which keeps it in view.
      if (!inspectorOpen) rowAt(index)?.focus({ preventScroll: true });
      // Comes after the focus, because focusing the row selects its entry, and the inspector
      // should open on that one.
      toggleInspector();
    },
    onDraft: draft,
    onClose: inspectorOpen ? closeInspector : null,
  });

  // The inspector can be set to open while nothing is selected. There is nothing to show then, so
  // neither the panel nor the layout for it appears.
  const isInspecting = inspectorOpen && selected !== undefined;
  return (
    <div>
      <OpportunityTools
        siteUid={siteUid}
        inspection={inspection}
        onDraft={draft}
        onToggleInspector={toggleInspector}
      />
      <div className={styles.lens} data-inspecting={isInspecting || undefined}>
        <div ref={lists} className={styles.lists}>
          {query.error && (
            <LensError what="opportunities" message={inWords(query.error)} onRetry={query.reload} />
          )}
          {kept.appStoreHalo && <AppStoreCard halo={kept.appStoreHalo} />}
          {!query.error && (
            <div className={styles.radar} {...radarPlace}>
              {inspection.shown ? (
                <OpportunityRadar
                  data={inspection.shown}
                  property={site?.gsc_property}
                  filtered={inspection.isFiltered}
                  simulatorRequest={workflowFocus === 'impact-simulator' ? focusNonce : undefined}
                  onSelect={selectWin}
                  onDraft={draftWorkOrder}
                  onConnect={onOpenSiteSettings}
                />
              ) : (
                <Section title="Opportunity Radar">
                  <Skeleton lines={6} />
                </Section>
              )}
            </div>
          )}
          <QuickWins
            query={query}
            inspection={inspection}
            property={site?.gsc_property}
            segmentLabel={segmentLabel}
          />
          <Findings query={query} inspection={inspection} />
          <CompetitorHistory siteUid={siteUid} search={inspection.search} />
        </div>
        {isInspecting && (
          <DetailInspector
            entry={selected}
            segmentLabel={segmentLabel}
            box={inspector}
            onDraft={draft}
            onClose={closeInspector}
          />
        )}
      </div>
    </div>
  );
}
