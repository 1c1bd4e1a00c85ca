/*
 * Lists the searches saved for one competitor page, with the earlier and the later position side
 * by side. Each ranking goes through Ranking, which either shows two Position cells or, for a home
 * page fallback, says that no position is confirmed. Notes below the list tell what was left out
 * and warn against reading a cause into the timing. The time zone is handed down unchanged to the
 * stamps.
 */
import { ArrowRight } from 'lucide-react';
import type { CompetitorPage, CompetitorRanking } from '#shared/competitors/competitor-history.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Stamp } from '../stamp.tsx';
import { providers } from './page-rules.ts';
import styles from './search-positions.module.css';

interface SearchPositionsProps {
  page: CompetitorPage;
  timeZone: string;
  /** Older searches were left out. */
  isLimited: boolean;
}

/** Where the page stood in searches. They are checked apart from the page itself. */
export function SearchPositions({ page, timeZone, isLimited }: SearchPositionsProps) {
  const { rankings, omittedRankings } = page;
  // False when nothing was omitted, which React renders as nothing and which lets the note below
  // drop out unless isLimited holds. With 1 it reads "1 additional search omitted."
  const omitted =
    omittedRankings > 0 && `${plural(omittedRankings, 'additional search', 'additional searches')} omitted.`;
  return (
    <section aria-label="Saved search positions" className={styles.positions}>
      <h4 className="strong">Search positions</h4>
      {rankings.length === 0 ? (
        <p className="muted">No saved search result matches this page.</p>
      ) : (
        <ul>
          {rankings.map((ranking, index) => (
            <li key={index}>
              <div>
                <bdi className="strong">{ranking.query}</bdi>
                <span className="small muted">
                  {providers[ranking.kind]} · {ranking.location || 'Location unknown'}
                </span>
              </div>
              <Ranking ranking={ranking} timeZone={timeZone} />
            </li>
          ))}
        </ul>
      )}
      {(isLimited || omitted) && (
        <p className="small muted">
          {isLimited && 'Only the most recent search results were checked. '}
          {omitted}
        </p>
      )}
      {rankings.some(({ homepageFallback }) => !homepageFallback) && (
        <p className="small muted">
          Positions are recorded separately. Timing alone cannot explain a change in rank.
        </p>
      )}
    </section>
  );
}

/**
 * One search's movement from before to after. A fallback returns early, so that no position is
 * shown for a home page that was matched by its domain alone; its times are still given, the
 * earlier one if there is one.
 */
function Ranking({ ranking, timeZone }: { ranking: CompetitorRanking; timeZone: string }) {
  const { before, after, homepageFallback } = ranking;
  if (homepageFallback) {
    return (
      <div className={`${styles.fallback} small muted`}>
        Only the domain was recorded. The home page has no confirmed position.
        {before && <Stamp at={before.observedAt} timeZone={timeZone} />}
        <Stamp at={after.observedAt} timeZone={timeZone} />
      </div>
    );
  }
  return (
    <div className={`${styles.move} num`}>
      <Position point={before} timeZone={timeZone} />
      <ArrowRight />
      <Position point={after} timeZone={timeZone} />
    </div>
  );
}

/**
 * Two kinds of absence are kept apart. A null point means there was no earlier result at all, so
 * there is no time to show either. A point whose position is null was observed, so it gets an
 * "Unknown" with its reason and still carries its stamp.
 */
function Position({ point, timeZone }: { point: CompetitorRanking['before']; timeZone: string }) {
  if (!point) return <span className="muted">No earlier result</span>;
  return (
    <span>
      {point.position === null ? (
        <NullValue label="Unknown" reason="No position for this exact URL in the saved results" />
      ) : (
        <b className="strong">#{formatInt(point.position)}</b>
      )}
      <span className="small muted">
        <Stamp at={point.observedAt} timeZone={timeZone} />
      </span>
    </span>
  );
}
