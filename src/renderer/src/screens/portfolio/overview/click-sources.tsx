/*
 * Renders a table of the shown sites, with the clicks of both periods for those in the comparison
 * and a reason for those left out. Each row is looked up by its uid, first among the movements and
 * then among the exclusions. The country and the shared property mark come from the row's own
 * coverage, so excluded sites have them too.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { formatInt, UNKNOWN } from '../../../components/format/figures.ts';
import { tip } from '../../../components/pieces/tip.ts';
import { type PortfolioComparison, searchScope } from '../model/compare-portfolio.ts';
import styles from './click-sources.module.css';

interface ClickSourcesProps {
  /**
   * Set on the outer section, so that the button which expands it can refer to it.
   */
  id: string;
  comparison: PortfolioComparison;
  /**
   * These should be the rows the comparison was made from: a site found in neither of its maps
   * gets an empty cell instead of a reason.
   */
  rows: readonly PortfolioRow[];
}

/** Which sites the total counts, and why it leaves out the others. */
export function ClickSources({ id, comparison, rows }: ClickSourcesProps) {
  const { days, movements, excluded } = comparison;
  return (
    <section id={id} aria-label="Search Console coverage" className={styles.sources}>
      <p className="small muted">
        Each property counts once. Both {days}-day periods need final Search Console data for every day in
        Pacific time. Overlapping properties can share clicks.
      </p>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, so the keyboard has to reach it. */}
      <section aria-label="Google clicks by site" tabIndex={0} className={styles.scroller}>
        <table aria-label="Clicks included in the comparison and reasons for exclusions">
          <thead>
            <tr>
              <th scope="col">Site</th>
              <th scope="col">Country</th>
              <th scope="col">Previous {days} days</th>
              <th scope="col">Latest {days} days</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(({ site_uid: uid, name, gsc_coverage: coverage }) => {
              // Tested for presence, not for clicks: a site with 0 clicks in both periods still
              // shows two figures. Without a movement, one cell spans both columns, so the table
              // keeps its four columns.
              const movement = movements.get(uid);
              return (
                <tr key={uid}>
                  <th scope="row">
                    <span className="clip">{name}</span>
                  </th>
                  <td {...tip(coverage?.whoseSearches)}>
                    {coverage?.property ? searchScope(coverage.filterScope) : UNKNOWN}
                    {coverage?.whoseSearches && ' · shared property'}
                  </td>
                  {movement ? (
                    <>
                      <td>{formatInt(movement.previous)}</td>
                      <td>{formatInt(movement.current)}</td>
                    </>
                  ) : (
                    <td colSpan={2} className="muted">
                      {excluded.get(uid)}
                    </td>
                  )}
                </tr>
              );
            })}
          </tbody>
        </table>
      </section>
    </section>
  );
}
