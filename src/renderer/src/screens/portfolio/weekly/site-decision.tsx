/*
 * Renders a site's week as a list item that opens natively through a details element, so no open
 * state is kept here. The summary holds the verdict and the change of clicks, and the evidence
 * sits inside the fold. The History button stays outside the fold and can be used while it is
 * closed. ClickChange shows either a signed difference or the reason why there is none.
 */
import { ChevronDown } from 'lucide-react';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import { SiteAvatar } from '../../../components/site/site-avatar.tsx';
import { useOpenTarget } from '../../../navigation/open-target.ts';
import styles from './site-decision.module.css';
import { SiteEvidence } from './site-evidence.tsx';
import { StateSign } from './state-sign.tsx';
import { clickChange, type WeeklyEntry } from './weekly-words.ts';

interface SiteDecisionProps {
  entry: WeeklyEntry;
  onSelectSite: (siteUid: string, lens?: InboxSiteLens) => void;
}

/** One site's week: what to make of it, and what to do next. Opened, the figures behind it. */
export function SiteDecision({ entry: { name, site }, onSelectSite }: SiteDecisionProps) {
  const { siteUid, slug, state, headline, next, current, whoseSearches } = site;
  const openTarget = useOpenTarget();

  // With an opener the jump goes as far as the week itself, for example 'history-week:2026-12-19'.
  // Without one, the callback can name only the site and the lens, so the history opens with no
  // week in focus.
  function openHistory() {
    if (!openTarget) return onSelectSite(siteUid, 'history');
    openTarget({ view: 'site', siteUid, lens: 'history', focus: `history-week:${current.endDate}` });
  }

  return (
    <li className={styles.decision} data-state={state}>
      <details>
        <summary>
          <SiteAvatar siteUid={siteUid} name={name} size={30} />
          <span className={styles.site}>
            <b className="clip">{name}</b>
            <StateSign state={state} />
          </span>
          <span className={styles.words}>
            <b>
              {headline}{' '}
              {whoseSearches && (
                <span className="small caution" {...tip(whoseSearches)}>
                  Shared property
                </span>
              )}
            </b>
            <span>{next}</span>
          </span>
          <ClickChange entry={{ name, site }} />
          <ChevronDown />
        </summary>
        <SiteEvidence site={site} />
      </details>
      <Button
        look="quiet"
        size="small"
        arrow
        data-offline-ok=""
        aria-label={`Open Site history for ${name} (${slug})`}
        onClick={openHistory}
      >
        History
      </Button>
    </li>
  );
}

function ClickChange({ entry: { site } }: { entry: WeeklyEntry }) {
  const { current, previous, diagnosis } = site;
  // Null means that the weeks cannot be compared. A change of zero is still an object, so it
  // passes the check below and is shown as a figure.
  const change = clickChange(site);
  const coverage = diagnosis.coverage.search;
  if (change) {
    // Too few clicks to tell a rise from chance.
    const isFlat = change.value === 0 || coverage === 'sparse';
    // 52 clicks after 40 read '+12' and get the 'up' class. With sparse coverage the same '+12' is
    // shown, but without a colour class.
    return (
      <span className={styles.change}>
        <b className={isFlat ? undefined : change.value > 0 ? 'up' : 'down'}>{change.words}</b>
        <span>Clicks</span>
      </span>
    );
  }
  const isUnlinked = coverage === 'unlinked';
  // Names each week apart in the reason, while the short text adds them up: 7 and 6 days become
  // '13/14 days'. For an unlinked property neither count is shown, since the missing link explains
  // the gap.
  const days = `Search data covers ${current.searchDays} of 7 days and ${previous.searchDays} of the preceding 7`;
  return (
    <span className={styles.change}>
      <NullValue reason={isUnlinked ? 'Search Console is not linked' : days} />
      <span>{isUnlinked ? 'Not linked' : `${current.searchDays + previous.searchDays}/14 days`}</span>
    </span>
  );
}
