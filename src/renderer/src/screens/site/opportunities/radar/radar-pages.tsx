/*
 * Renders the ranked radar pages as a short list of buttons beside a panel on the chosen page. The
 * choice comes in as a prop and no state is kept here: a click on a row or on the pager calls
 * onChoose, and the list works out which rows to show from the active page it is then given. The
 * other props go on to the panel, which shows the estimate or the freeze and offers the draft and
 * inspect actions. A note on the method closes the view.
 */
import type { QuickWin } from '#bridge/records/site-opportunities.ts';
import type { ImpactTarget, RadarPage } from '#shared/search/impact-model.ts';
import type { OpportunityRadar } from '#shared/search/opportunity-radar.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { formatInt, formatPosition, plural } from '../../../../components/format/figures.ts';
import { propertyPageLabel } from '../../../../components/format/pages.ts';
import { Button, LinkButton } from '../../../../components/pieces/button.tsx';
import { Pager } from '../../../../components/pieces/pager.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { Locked } from '../../locked.tsx';
import { MethodNote } from '../../method-note.tsx';
import rowChoice from '../../row-choice.module.css';
import type { WorkOrderDraft } from '../../work-orders/work-order-draft.ts';
import { impactRate, impactSource } from '../simulator/impact-words.ts';
import styles from './opportunity-radar.module.css';
import { extraClicks, gain, radarDraft } from './radar-words.ts';

type Page = RadarPage<QuickWin>;

/**
 * Also the step of the pager. Its onStart chooses the page at the new place, and the list follows
 * because its start is derived from the active page.
 */
const PAGES_SHOWN = 3;

interface RadarPagesProps {
  /**
   * Must not be empty, and the page with the largest gain must come first, since the bar scale is
   * read off that entry.
   */
  pages: readonly Page[];
  /** One of them */
  active: Page;
  /**
   * Its position and rate are printed beside the page's own extra without recalculating, so both
   * have to belong to the same target.
   */
  target: ImpactTarget;
  radar: OpportunityRadar;
  dates: string;
  property: string | null | undefined;
  onChoose(page: Page): void;
  onInspect(): void;
  onDraft(draft: WorkOrderDraft): void;
}

/** The ranked pages, a few at a time, and what is known of the chosen one. */
export function RadarPages({ pages, onChoose, ...detail }: RadarPagesProps) {
  const { active, radar, property } = detail;
  // Rounds the place of the active page down to a multiple of PAGES_SHOWN: place 4 gives floor(4 /
  // 3) * 3 = 3, so places 3 to 5 are shown. The match is by identity. An equal copy of the page
  // would give -1, a start of -3, and slice(-3, 0) returns no rows.
  const start = Math.floor(pages.indexOf(active) / PAGES_SHOWN) * PAGES_SHOWN;
  // Frozen pages come last and have no bar.
  const [first] = pages;
  // The first gain stands for a full bar: with 40 here, a page with 30 gets 75%. It can be 0
  // without a freeze, when no page gains, so the row checks it before dividing.
  const most = first!.frozen ? 0 : first!.extra;
  return (
    <>
      <div className={styles.radar}>
        <div className={styles.pages}>
          <p>
            <span>{plural(pages.length, 'page')} just outside the top ten</span>
            <span>Avg. position</span>
            <span>Extra clicks</span>
          </p>
          {pages.slice(start, start + PAGES_SHOWN).map((page) => (
            <button
              key={page.url}
              type="button"
              className={rowChoice.row}
              data-offline-ok=""
              aria-pressed={page === active}
              {...tip(page.url)}
              onClick={() => onChoose(page)}
            >
              <span>
                <b>{propertyPageLabel(page.url, property)}</b>
                <span className="small muted">
                  {plural(page.queries, 'query', 'queries')} · {formatInt(page.impressions)} impressions
                </span>
              </span>
              <span>{formatPosition(page.position)}</span>
              {page.frozen ? (
                <Locked>Held</Locked>
              ) : (
                <>
                  <i aria-hidden="true" style={{ width: most > 0 ? `${(page.extra / most) * 100}%` : 0 }} />
                  <b>{gain(page.extra)}</b>
                </>
              )}
            </button>
          ))}
          <Pager
            start={start}
            size={PAGES_SHOWN}
            count={pages.length}
            things="radar pages"
            onStart={(place) => onChoose(pages[place]!)}
          />
        </div>
        <ActivePage {...detail} />
      </div>
      <MethodNote summary="How the estimate works">
        <p>
          Search Console supplied {radar.finalDays} final days of worldwide query and page data. This view
          groups matching queries with average positions above 10 and up to 20 and at least{' '}
          {radar.minImpressions} impressions per 28 days. It excludes recognised brand queries. Position is
          weighted by impressions.
        </p>
        <p>
          At the same number of impressions, multiply by the target click-through rate and subtract observed
          clicks. Only positive gains count. The target uses this site’s rate for queries at that rounded
          position when at least {radar.minCtrSample} impressions are available. Otherwise it uses Drumel’s
          default curve. Queries can overlap. Choose Simulate impact to compare pages without counting a query
          twice.
        </p>
      </MethodNote>
    </>
  );
}

/**
 * Takes the list's props less the two that the list uses itself, so a prop added to
 * RadarPagesProps arrives here through the rest spread.
 */
function ActivePage({
  active,
  target,
  radar,
  dates,
  property,
  onInspect,
  onDraft,
}: Omit<RadarPagesProps, 'pages' | 'onChoose'>) {
  const { url, frozen, lead, clicks, impressions, extra } = active;
  const label = propertyPageLabel(url, property);
  // A freeze takes precedence: neither gain nor draft button appears, whatever the extra. Without
  // one, an extra of 0 brings a message in place of the button. Inspect is offered in each case.
  // With aria-atomic a screen reader reads the whole panel again after a change, not just the
  // words that differ.
  return (
    <div className={styles.active} aria-live="polite" aria-atomic="true">
      <b className="head" {...tip(url)}>
        {label}
      </b>
      {frozen ? (
        <p className="caution">
          {lead.frozenUntil ? `Frozen until ${formatDay(lead.frozenUntil)}.` : 'Freeze active.'} Leave this
          page unchanged.
        </p>
      ) : (
        <>
          <p>
            <b>{gain(extra)}</b> {extraClicks(extra)} over {radar.windowDays} days at position{' '}
            {target.position}
          </p>
          <p className="small muted num">
            {plural(clicks, 'click')} · {impactRate(clicks / impressions)} CTR → {impactRate(target.ctr)} (
            {impactSource(target)})
          </p>
          {extra === 0 && <p>The current rate already meets or beats this target.</p>}
        </>
      )}
      <div>
        {!frozen && extra > 0 && (
          <Button
            size="small"
            onClick={() => onDraft(radarDraft({ page: active, label, target, radar, dates }))}
          >
            Draft Work Order
          </Button>
        )}
        <LinkButton arrow data-offline-ok="" onClick={onInspect}>
          Inspect “{lead.query}”
        </LinkButton>
      </div>
    </div>
  );
}
