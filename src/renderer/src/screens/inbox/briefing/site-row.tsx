/*
 * Draws one site of the weekly briefing as a single large button, with its name, search clicks and
 * organic traffic side by side. The change in search clicks decides both the colour of the figure
 * and which of the two callbacks a click reaches.
 */
import { ChevronRight, Lock } from 'lucide-react';
import type { BriefingSite } from '#shared/briefing/daily-briefing.ts';
import { whoseFigures } from '#shared/search/whose-figures.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { tip } from '../../../components/pieces/tip.ts';
import { SiteAvatar } from '../../../components/site/site-avatar.tsx';
import { clickText, dataEnd, delta, freezeText, trafficText } from './briefing-words.ts';
import styles from './digest-panel.module.css';

/**
 * Both callbacks receive the site's uid, and a click calls exactly one of them.
 */
interface SiteRowProps {
  site: BriefingSite;
  open: (siteUid: string) => void;
  investigate: (siteUid: string) => void;
}

/** One site's week in search. A loss leads to what lies behind it. */
export function SiteRow({ site, open, investigate }: SiteRowProps) {
  const { siteUid, name, search, traffic, freeze } = site;
  // A null change means there is nothing to compare with, so it doesn't count as a loss. A change
  // of -5 leads to investigate; 0, 4 and null lead to open.
  const isLoss = search.change !== null && search.change < 0;
  return (
    <button
      type="button"
      className={styles.site}
      data-offline-ok=""
      {...tip(whoseFigures({ ...search, ...traffic }).join(' ') || undefined)}
      onClick={() => (isLoss ? investigate : open)(siteUid)}
    >
      <span className={styles.who}>
        <SiteAvatar siteUid={siteUid} name={name} />
        <span>
          <span className="strong clip">{name}</span>
          <span className="small muted clip">{dataEnd(site)}</span>
          {freeze.active && (
            <span className={styles.frozen}>
              <Lock />
              {freezeText(site)}
            </span>
          )}
        </span>
      </span>
      <span>
        <span className="num">{clickText(site)}</span>
        <Change change={search.change} />
        {search.whoseSearches && <span className="small caution">Shared property</span>}
        {search.scope !== 'unfiltered' && (
          <span className="small muted">{search.scope.replace('country:', '').toUpperCase()} search</span>
        )}
      </span>
      <span>
        <span className="num">{trafficText(site)}</span>
        {traffic.whoseVisits && <span className="small caution">Shared property</span>}
        {traffic.leadingSource && (
          <span className="small muted clip">
            <bdi>{traffic.leadingSource.key}</bdi> · {formatInt(traffic.leadingSource.sessions)}
          </span>
        )}
      </span>
      <ChevronRight />
    </button>
  );
}

function Change({ change }: { change: number | null }) {
  // Zero and null are both falsy but say different things: 0 is a real comparison without a
  // difference, null is no comparison at all.
  if (!change) return <span className="small muted">{change === 0 ? 'No change' : 'No comparison'}</span>;
  // The word "Investigate" hangs on the same condition as isLoss in SiteRow. Change both together,
  // or the row will promise one destination and open another.
  return (
    <span className={`small num ${change > 0 ? 'up' : 'down'}`}>
      {delta(change)} vs prior week{change < 0 && ' · Investigate'}
    </span>
  );
}
