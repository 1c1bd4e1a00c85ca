/*
 * Shows pages just outside the top ten for a chosen target position, or the impact simulator in
 * the same place. The outer component only decides which of the two is wanted and what to do
 * without a radar report. The card then derives everything from the report in a chain: targets,
 * the current target, the pages for it and the active page. Only the wanted position and the
 * chosen address are kept as state, so a new report or filter can't leave an outdated page object
 * behind.
 */
import { ArrowLeft, ChartNoAxesColumn, Radar } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { QuickWin, SiteOpportunities } from '#bridge/records/site-opportunities.ts';
import { impactTargets, radarPages } from '#shared/search/impact-model.ts';
import type { OpportunityRadar as RadarReport } from '#shared/search/opportunity-radar.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Choice } from '../../../../components/pieces/choice.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { EmptyState } from '../../../../components/pieces/section-state.tsx';
import type { WorkOrderDraft } from '../../work-orders/work-order-draft.ts';
import { ImpactSimulator } from '../simulator/impact-simulator.tsx';
import { RadarPages } from './radar-pages.tsx';
import { unavailable } from './radar-words.ts';

/**
 * Only a wish: if the report has no target for this position, the first one it has is used.
 */
const FIRST_TARGET = 8;

interface OpportunityRadarProps {
  /** With only what matches the words that are looked for */
  data: SiteOpportunities;
  property: string | null | undefined;
  filtered: boolean;
  /** Another number asks for the simulator once more. */
  simulatorRequest: number | undefined;
  /**
   * The row has to be one of the objects in data, since the lens looks it up by identity. With
   * inspect it is opened in the inspector, otherwise just selected.
   */
  onSelect(row: QuickWin, inspect: boolean): void;
  onDraft(draft: WorkOrderDraft): void;
  onConnect(): void;
}

/** The pages just outside the top ten, those first that would gain most within it. */
export function OpportunityRadar({ simulatorRequest, ...props }: OpportunityRadarProps) {
  const [simulating, setSimulating] = useState(simulatorRequest !== undefined);
  const [answered, setAnswered] = useState(simulatorRequest);
  // Compared while rendering and not in an effect, so React starts over with the new state before
  // the old view is painted. A request that goes from 3 to undefined is noted but leaves the
  // simulator open, and a later 3 then counts as new.
  if (answered !== simulatorRequest) {
    setAnswered(simulatorRequest);
    if (simulatorRequest !== undefined) setSimulating(true);
  }
  // Without a report the radar takes no room at all, but someone who asked for the simulator is
  // told why it isn't there.
  const { radar } = props.data;
  if (radar)
    return <RadarCard {...props} radar={radar} simulating={simulating} setSimulating={setSimulating} />;
  return (
    simulating && (
      <Section title="SEO Impact Simulator" {...SIMULATOR}>
        <p>The connected service did not supply the Search Console evidence needed for the simulator.</p>
      </Section>
    )
  );
}

/**
 * Shared by the simulator and by the message in its place, so a link that looks for this focus
 * name finds a section either way. The tabIndex lets code focus it without making it a tab stop.
 */
const SIMULATOR = {
  'aria-label': 'SEO Impact Simulator',
  'data-focus': 'impact-simulator',
  tabIndex: -1,
  // Space ticks pages there, and letters would move the lists below.
  'data-own-keys': 'Space j k w',
};
const RADAR = { 'aria-label': 'Opportunity Radar', 'data-own-keys': 'w' };

interface RadarCardProps extends Omit<OpportunityRadarProps, 'simulatorRequest'> {
  radar: RadarReport;
  simulating: boolean;
  setSimulating(simulating: boolean): void;
}

function RadarCard({ data, radar, property, filtered, simulating, setSimulating, ...on }: RadarCardProps) {
  const [position, setPosition] = useState(FIRST_TARGET);
  const [selectedUrl, setSelectedUrl] = useState<string | null>(null);
  const { quickWins, observedThrough } = data;
  const targets = impactTargets(radar);
  // Undefined only when the report gives no targets at all.
  const target = targets.find((each) => each.position === position) ?? targets[0];
  const reason = unavailable(data, radar);
  const canEstimate = target !== undefined && reason === null;
  // The threshold is stated for 28 days and is stretched to the length of the window: 100
  // impressions over 56 days become 200. When no estimate is possible the list stays empty, and
  // the card explains why.
  const pages = useMemo(
    () => (canEstimate ? radarPages(quickWins, target, (radar.minImpressions * radar.windowDays) / 28) : []),
    [canEstimate, quickWins, target, radar],
  );
  // A chosen page that the filter or a new target has removed gives way to the first one. Its
  // address is kept, so it is active again once it returns.
  const active = pages.find(({ url }) => url === selectedUrl) ?? pages[0];
  // Without a last observed day there are no dates, and neither the pages nor the simulator are
  // shown.
  const dates =
    observedThrough && `${formatCalendarDate(radar.startDate)} – ${formatCalendarDate(observedThrough)}`;

  // Before any choice the active page is simply the first. If A leads and the new target puts B
  // first, storing A's address here keeps A active.
  function aimAt(next: number) {
    setPosition(next);
    // The order changes, the page that is looked at doesn't.
    if (active) setSelectedUrl(active.url);
  }
  const Icon = simulating ? ChartNoAxesColumn : Radar;
  return (
    <Section
      icon={Icon}
      title={simulating ? 'SEO Impact Simulator' : 'Opportunity Radar'}
      note={
        <>
          {['All countries', dates, filtered && 'Filter applied'].filter(Boolean).join(' · ')}
          {radar.stale && <span className="caution"> · Older data</span>}
        </>
      }
      actions={
        (active || simulating) && (
          <>
            {!simulating && target && (
              <>
                <span className="small muted">Target position</span>
                <Choice
                  label="Target position"
                  options={targets.map(({ position: value }) => ({
                    value,
                    label: String(value),
                    name: `Position ${value}`,
                  }))}
                  value={target.position}
                  onChange={aimAt}
                  data-offline-ok=""
                />
              </>
            )}
            <Button
              size="small"
              icon={simulating ? ArrowLeft : ChartNoAxesColumn}
              data-offline-ok=""
              onClick={() => setSimulating(!simulating)}
            >
              {simulating ? 'Back to Radar' : 'Simulate impact'}
            </Button>
          </>
        )
      }
      {...(simulating ? SIMULATOR : RADAR)}
    >
      {simulating && canEstimate && dates && (active || filtered) ? (
        <ImpactSimulator
          key={property}
          pages={pages}
          targets={targets}
          initialPosition={target.position}
          property={property}
          filtered={filtered}
          dates={dates}
          report={radar}
        />
      ) : active && target && dates ? (
        <RadarPages
          pages={pages}
          active={active}
          target={target}
          radar={radar}
          dates={dates}
          property={property}
          onChoose={(page) => {
            // The address marks the page in the radar, and the call below selects its leading win
            // in the tables without opening the inspector.
            setSelectedUrl(page.url);
            on.onSelect(page.lead, false);
          }}
          onInspect={() => on.onSelect(active.lead, true)}
          onDraft={on.onDraft}
        />
      ) : (
        <EmptyState
          title={reason ?? whyNoPages(radar, target !== undefined, filtered)}
          action={
            !radar.linked && (
              <Button size="small" onClick={on.onConnect}>
                Link Search Console
              </Button>
            )
          }
        />
      )}
    </Section>
  );
}

/**
 * Asked only when unavailable gave no reason. Missing targets are checked first, because without
 * one there are no pages whatever the filter, and blaming the filter would mislead.
 */
function whyNoPages({ minImpressions }: RadarReport, hasTarget: boolean, filtered: boolean): string {
  if (!hasTarget) return 'No target click-through rates are available.';
  if (filtered) return 'No pages just outside the top ten match this filter.';
  return `No queries just outside the top ten met the ${minImpressions}-impression threshold.`;
}
