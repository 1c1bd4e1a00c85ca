/*
 * Draws one health check of a site as a list item with its badge, detail, times and a link to
 * where it can be dealt with. The link appears when two things agree: targetElsewhere finds a
 * place worth going to, and the context supplies a way to open it. Paused takes the place of the
 * state's own badge, and a source that is off shows no times.
 */
import type { SiteHealthCheck } from '#shared/daemon-registry/outputs/site-health.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useOpenTarget } from '../../navigation/open-target.ts';
import { formatCalendarDate } from '../format/dates.ts';
import { LinkButton } from '../pieces/button.tsx';
import { NullValue } from '../pieces/null-value.tsx';
import { StatusBadge } from '../pieces/status-badge.tsx';
import { tip } from '../pieces/tip.ts';
import { Age } from './age.tsx';
import { HealthBadge } from './health-badge.tsx';
import styles from './site-health-strip.module.css';

interface CheckItemProps {
  check: SiteHealthCheck;
  /** The site on screen */
  siteUid: string;
}

/** One source of a site's data: how it does, when it last delivered, and where to mend it. */
export function CheckItem({ check, siteUid }: CheckItemProps) {
  const { key, label, state, paused, detail, lastSuccessAt, dataThrough } = check;
  // Can be null, in which case the item is drawn without its link.
  const openTarget = useOpenTarget();
  const target = targetElsewhere(check, siteUid);
  const isSetting = target?.view === 'settings';
  return (
    <li data-focus={inboxFocus.check(key)} data-state={state}>
      <p className={styles.name}>
        <b className="strong">{label}</b>
        {paused ? <StatusBadge tone="data" label="Paused" /> : <HealthBadge state={state} />}
      </p>
      <p>{detail}</p>
      {state !== 'off' && (
        <dl>
          <dt>Last success</dt>
          <dd>
            <Age at={lastSuccessAt} unknown={`${label}: no successful collection recorded`} />
          </dd>
          {key === 'search_console' && (
            <>
              <dt>Data through</dt>
              <dd>
                <SearchDay day={dataThrough} />
              </dd>
            </>
          )}
        </dl>
      )}
      {target && openTarget && (
        <LinkButton
          arrow
          data-offline-ok=""
          aria-label={`${label}: ${isSetting ? 'open its setting' : 'show it'}`}
          onClick={() => openTarget(target)}
        >
          {isSetting ? 'Open Setting' : 'Show'}
        </LinkButton>
      )}
    </li>
  );
}

/**
 * The day is a Pacific calendar date and not a moment, so it is formatted as a date and has no
 * age.
 */
function SearchDay({ day }: { day: string | null }) {
  if (!day) {
    return <NullValue reason="No final Search Console day collected yet" label="unknown" kind="pending" />;
  }
  return (
    <time dateTime={day} {...tip('A Search Console day (Pacific time)')}>
      {formatCalendarDate(day)}
    </time>
  );
}

/** Where a check leads; null where that is this very check, or where there is nothing to mend. */
function targetElsewhere(
  { key, state, target }: SiteHealthCheck,
  siteUid: string,
): SiteHealthCheck['target'] {
  // A healthy check still leads to its setting, which can be changed at any time, but not to a
  // site view. A check in another state keeps either kind of target.
  if (!target || (state === 'ok' && target.view !== 'settings')) return null;
  // The view, the site and the focus must all match. The same check on site "b" seen from site "a"
  // is elsewhere and keeps its link.
  const isHere =
    target.view === 'site' && target.siteUid === siteUid && target.focus === inboxFocus.check(key);
  return isHere ? null : target;
}
