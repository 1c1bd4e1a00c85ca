/*
 * Lists the pages with a checkbox each and shows what every selected page adds at the current
 * target. The selection belongs to the parent: each change sends up a new set of URLs, and the
 * cohort that comes back decides which boxes are ticked and which figures appear. A page without a
 * contribution is either held or not selected. A contribution without queries belongs to a
 * selected page whose searches are all shared.
 */
import {
  type Cohort,
  type Contribution,
  type ImpactTarget,
  impactEstimate,
  type RadarPage,
} from '#shared/search/impact-model.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { propertyPageLabel } from '../../../../components/format/pages.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { Locked } from '../../locked.tsx';
import styles from './impact-simulator.module.css';
import { impactClicks } from './impact-words.ts';
import { Change } from './target-choice.tsx';

interface PageChoiceProps {
  pages: readonly RadarPage[];
  cohort: Cohort;
  target: ImpactTarget;
  property: string | null | undefined;
  selection: ReadonlySet<string>;
  onChange(selection: ReadonlySet<string>): void;
}

/** Which pages are modelled together, and what each of them adds. */
export function PageChoice({ pages, cohort, target, property, selection, onChange }: PageChoiceProps) {
  const { contributions, impressions, queries, shared, frozen } = cohort;
  const eligible = pages.length - frozen;
  // Without the first condition a list of held pages would count as fully selected, since 0 equals
  // 0, and the button would read "Clear selection".
  const isWhole = eligible > 0 && contributions.length === eligible;
  return (
    <div className={styles.pages}>
      <header>
        <b className="strong">
          {formatInt(contributions.length)} of {plural(eligible, 'eligible page')} selected
        </b>
        <Button
          size="small"
          look="quiet"
          disabled={eligible === 0}
          onClick={() => onChange(isWhole ? new Set() : available(pages))}
        >
          {isWhole ? 'Clear selection' : 'Select all'}
        </Button>
      </header>
      <div role="group" aria-label="Pages to model" className={styles.choices}>
        <p aria-hidden="true">
          <span />
          <span>Page</span>
          <span>Current</span>
          <span>At pos. {target.position}</span>
          <span>Change</span>
        </p>
        {pages.map((page) => {
          // Defined for a selected page that is not held, even when no query of its own is left.
          // The box therefore stays ticked and can be cleared again.
          const own = contributions.find(({ url }) => url === page.url);
          // The box toggles through symmetricDifference, which removes the URL if it is in the set
          // and adds it if not. It returns a new set, so React sees a change and the cohort is
          // worked out again. A data-frozen of undefined leaves the attribute out, where false
          // would be written as the text "false".
          return (
            <label key={page.url} data-frozen={page.frozen || undefined} {...tip(page.url)}>
              <input
                type="checkbox"
                disabled={page.frozen}
                checked={own !== undefined}
                onChange={() => onChange(selection.symmetricDifference(new Set([page.url])))}
              />
              <span>
                <b className="strong">{propertyPageLabel(page.url, property)}</b>
                <small>{shownCount(page, own)}</small>
              </span>
              <PageEstimate page={page} own={own} target={target} />
            </label>
          );
        })}
      </div>
      <p className="small muted num" aria-live="polite">
        {impressions > 0 &&
          `Holding ${formatInt(impressions)} impressions constant across ${plural(queries, 'query', 'queries')}. `}
        {shared > 0 && (
          <span className="caution">
            {plural(shared, 'shared query', 'shared queries')} excluded from both totals. Keep one page per
            search to include it.{' '}
          </span>
        )}
        {frozen > 0 && `${plural(frozen, 'held page')} excluded. `}
        Actual rankings and clicks can vary.
      </p>
    </div>
  );
}

/** The pages that may change. */
export function available(pages: readonly RadarPage[]): ReadonlySet<string> {
  // Serves both as the first selection and as "Select all", so the two can't drift apart.
  return new Set(pages.filter(({ frozen }) => !frozen).map(({ url }) => url));
}

function shownCount(page: RadarPage, own: Contribution | undefined): string {
  // Comes first because a page with only shared queries would otherwise read "0 impressions".
  if (own?.queries === 0) return plural(own.excluded, 'shared query', 'shared queries');
  // A selected page shows what is left after exclusions, any other its full count. With 100
  // impressions left and 1 query excluded, the result is "100 impressions · 1 shared".
  const impressions = `${formatInt((own ?? page).impressions)} impressions`;
  return own && own.excluded > 0 ? `${impressions} · ${formatInt(own.excluded)} shared` : impressions;
}

interface PageEstimateProps {
  page: RadarPage;
  own: Contribution | undefined;
  target: ImpactTarget;
}

function PageEstimate({ page, own, target }: PageEstimateProps) {
  const estimate = own && impactEstimate(own, target);
  // Three cases end here: held, selected with nothing but shared queries, and not selected. Past
  // this point own is known to be defined.
  if (!estimate) {
    return (
      <span className={styles.note}>
        {page.frozen ? <Locked>Held</Locked> : own ? 'Shared queries only' : 'Excluded'}
      </span>
    );
  }
  return (
    <>
      <span>
        <span className="unseen">Current clicks </span>
        {formatInt(own.clicks)}
      </span>
      <span>
        <span className="unseen">Clicks at position {target.position} </span>
        {impactClicks(estimate.modelled)}
      </span>
      <span>
        <span className="unseen">Change </span>
        <Change value={estimate.change} />
      </span>
    </>
  );
}
