/*
 * Offers a folded list of queries that match one of three patterns, as found by searchDiscovery in
 * the report. The whole block stays away when the comparison can't be made or no query changed,
 * but with changes and no match it still appears, so that the criteria can be read. Each finding
 * shows its figures for both periods and a link to the lens that suits its pattern.
 */
import { ArrowUpRight, ChevronDown } from 'lucide-react';
import { scopeLabel, windowLabel } from '#shared/history/history-metrics.ts';
import {
  type DiscoveredSearch,
  type SearchPattern,
  searchDiscovery,
} from '#shared/history/search-discovery.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { LOCALE } from '#shared/plain-date.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { useSite } from '../../../../components/site/site-queries.ts';
import { HistoryWatchButton } from '../../../../components/watches/history-watch-button.tsx';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import styles from './search-discovery.module.css';

/**
 * The Record type demands a label for every pattern, so adding one to SearchPattern fails to
 * compile until it is named here.
 */
const PATTERN_LABELS: Readonly<Record<SearchPattern, string>> = {
  emerging: 'Growing visibility',
  ctr_loss: 'Lower click rate',
  near_ten: 'Approaching the top ten',
};

/**
 * Built once and shared, as constructing a number format is costly. It rounds to three significant
 * digits, so that small rates keep their detail: 12.345 becomes 12.3 and 0.01234 becomes 0.0123.
 * The input is already a percentage, so the sign is added by hand and nothing is multiplied by
 * 100.
 */
const rate = new Intl.NumberFormat(LOCALE, { maximumSignificantDigits: 3 });

/** A search for each of three patterns that are worth a look. */
export function SearchDiscovery({ history }: { history: SiteHistory }) {
  const { state, scope, criteria, items } = searchDiscovery(history);
  const { gains, losses } = history.queries;
  // Gives way to SearchChanges, which already explains an unlinked property, missing days or a
  // lack of changes in the same tab.
  if (state === 'unlinked' || state === 'incomplete' || gains.length + losses.length === 0) return null;
  return (
    <details className={styles.discovery}>
      <summary>
        <b className="strong">Queries to explore</b>
        <span className="muted">
          {items.length > 0 ? plural(items.length, 'pattern') : 'No matching patterns'}
        </span>
        <ChevronDown />
      </summary>
      <p className="muted">
        {scopeLabel(scope)} · {windowLabel(history.previous)} → {windowLabel(history.current)}
      </p>
      {items.length > 0 && (
        <ul>
          {items.map((item) => (
            <Finding key={item.query} item={item} siteUid={history.siteUid} />
          ))}
        </ul>
      )}
      <p className="small muted">{criteria}</p>
    </details>
  );
}

/**
 * Findings are keyed by query in the list above, so a query can stand for one pattern only.
 */
function Finding({ item, siteUid }: { item: DiscoveredSearch; siteUid: string }) {
  const { kind, query, previous, current, next } = item;
  const openTarget = useOpenTarget();
  const siteUrl = useSite(siteUid).data?.url;
  // The click rate is printed only for the pattern that is about it; the others make do with
  // clicks and impressions, and the position if both periods have one.
  const isRate = kind === 'ctr_loss';
  // Used twice, as the target to open and as the word in the link, so a lens named here must also
  // read well after "Latest".
  const lens = isRate ? 'investigation' : 'opportunities';
  return (
    <li>
      <p className={styles.query}>
        <span className="muted">{PATTERN_LABELS[kind]}</span>
        <bdi className="strong">{query}</bdi>
        <HistoryWatchButton siteUid={siteUid} siteUrl={siteUrl} kind="query" value={query} />
      </p>
      <p className={styles.figures}>
        <span>
          Clicks {formatInt(previous.clicks)} → {formatInt(current.clicks)}
        </span>
        <span>
          Impressions {formatInt(previous.impressions)} → {formatInt(current.impressions)}
        </span>
        {isRate && (
          <span>
            Click rate {rate.format(previous.ctrPercent)}% → {rate.format(current.ctrPercent)}%
          </span>
        )}
        {previous.position !== null && current.position !== null && (
          <span>
            Avg. position {previous.position} → {current.position}
          </span>
        )}
      </p>
      <p className={styles.next}>
        <span className="muted">{next}</span>
        {openTarget && (
          <LinkButton
            data-offline-ok=""
            onClick={() => openTarget({ view: 'site', siteUid, lens, focus: null })}
          >
            Latest {lens}
            <ArrowUpRight />
          </LinkButton>
        )}
      </p>
    </li>
  );
}
