/*
 * Switches between a paged list of checks by priority and a list of the largest changes in clicks.
 * Both are derived on every render from the same rows and comparison, and both open their entries
 * through one handler. Only the chosen list and the page are kept as state, and neither is used
 * blindly: unknown health forces the changes, and a page counts only for the list it was set on.
 */
import { useState } from 'react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { Pager } from '../../../components/pieces/pager.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { useOpenTarget } from '../../../navigation/open-target.ts';
import { largestChanges, type PortfolioComparison } from '../model/compare-portfolio.ts';
import { portfolioPriorities } from '../model/portfolio-priorities.ts';
import { LargestChanges } from './largest-changes.tsx';
import { NextChecks } from './next-checks.tsx';
import styles from './next-steps.module.css';
import type { PortfolioOverviewProps } from './portfolio-overview.tsx';

interface NextStepsProps
  extends Pick<PortfolioOverviewProps, 'health' | 'onSelectSite' | 'loading' | 'unavailable'> {
  rows: readonly PortfolioRow[];
  comparison: PortfolioComparison;
}

/**
 * Used for the pager as well as for cutting the list, which have to agree.
 */
const PAGE = 3;

/** Where to look first: what needs doing, or what moved most. */
export function NextSteps({ rows, health, comparison, onSelectSite, loading, unavailable }: NextStepsProps) {
  // What the user chose, not what is on screen. While the health is unknown the changes show
  // regardless, and the choice holds again once it is known.
  const [showsChanges, setShowsChanges] = useState(false);
  // `of` names the list that `start` belongs to.
  const [page, setPage] = useState({ start: 0, of: '' });
  const openTarget = useOpenTarget();

  const isHealthKnown = !loading && !unavailable;
  const isOnChanges = showsChanges || !isHealthKnown;
  // Other sites, or another period: the list begins anew.
  const list = `${comparison.days} ${rows.length}`;
  // Compared during the render, so no effect has to reset the page. A start of 3 set on "28 12" is
  // ignored once the list is "28 5", and holds again if "28 12" returns before another page is
  // chosen.
  const start = page.of === list ? page.start : 0;
  const priorities = portfolioPriorities(rows, health, comparison);
  const { leaders } = largestChanges(rows, comparison);

  // Where there is no way to open a target, the site is selected instead. A target that is not a
  // site view has no lens to pass on, so the timeline is used.
  function open(target: InboxTarget, siteUid: string) {
    if (openTarget) openTarget(target);
    else onSelectSite(siteUid, target.view === 'site' ? target.lens : 'timeline');
  }

  return (
    <Section
      aria-label="Site priorities and click changes"
      title={
        <span role="group" aria-label="Portfolio highlights" className={styles.views}>
          <button
            type="button"
            aria-pressed={!isOnChanges}
            disabled={!isHealthKnown}
            onClick={() => setShowsChanges(false)}
          >
            Next checks
          </button>
          <button type="button" aria-pressed={isOnChanges} onClick={() => setShowsChanges(true)}>
            Largest changes
          </button>
        </span>
      }
      actions={
        isOnChanges ? (
          leaders.length > 0 && <span className="small muted">Clicks · {comparison.days} days</span>
        ) : (
          <Pager
            start={start}
            size={PAGE}
            count={priorities.length}
            things="site checks"
            onStart={(next) => setPage({ start: next, of: list })}
          />
        )
      }
    >
      {isOnChanges ? (
        <LargestChanges leaders={leaders} days={comparison.days} onOpen={open} />
      ) : (
        <NextChecks priorities={priorities.slice(start, start + PAGE)} start={start} onOpen={open} />
      )}
    </Section>
  );
}
