/*
 * Draws the workspace of one site and settles which lens is really shown. The lens asked for comes
 * from outside, is checked against what the site offers, and the result goes to the header, the
 * controls and the content through props and a shared context. Two separate sets of notices, one
 * for the site and one for its work orders, live here so that they outlast a change of lens.
 * Effects report a replaced lens to the parent and clear what was kept for work orders.
 */
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import { Notices, NoticesContext } from '../../acts/notices.ts';
import { inWords } from '../../bridge/in-words.ts';
import { useFocusNearby } from '../../components/keyboard/use-focus-nearby.ts';
import { NoticeBanners } from '../../components/pieces/notice-banners.tsx';
import { TabPanel } from '../../components/pieces/tabs.tsx';
import { SiteHealthStrip } from '../../components/site/site-health-strip.tsx';
import { useSite } from '../../components/site/site-queries.ts';
import { usePortfolio } from '../../components/site/use-portfolio.ts';
import { SiteChart } from './chart/site-chart.tsx';
import { SiteWorkspaceHeader } from './head/site-workspace-header.tsx';
import { LENSES } from './lenses.ts';
import { siteLenses } from './site-lenses.ts';
import styles from './site-workspace.module.css';
import { type SitePlace, useKept, WorkspaceContext } from './workspace.ts';

interface SiteWorkspaceProps extends SitePlace {
  siteUid: string;
}

/**
 * Stands in while neither query has yielded the site, so "local" is not offered before a flag
 * calls for it.
 */
const WITHOUT_MAPS = { has_gbp: false, has_local_grid: false };

/** One site: its head, its chart, and one lens on it at a time. */
export function SiteWorkspace(place: SiteWorkspaceProps) {
  const { siteUid } = place;
  const { kept, keep } = useKept();
  // Shared through the context as well as set on the panel; the chart's wrapper derives its own id
  // from it.
  const panelId = useId();
  // What the Work Orders tell ends with them. Kept here, it can still tell of an act that ends after they were left.
  const [notices] = useState(() => ({ site: new Notices(), orders: new Notices() }));
  const screen = useRef<HTMLElement>(null);
  useFocusNearby(screen);
  const { data: record, error } = useSite(siteUid);
  const row = usePortfolio().data?.rows.find(({ site_uid }) => site_uid === siteUid);
  // The site's own record wins. Until it arrives, the portfolio's row can already supply the flags
  // that decide the lenses.
  const site = record ?? row;
  const lenses = siteLenses(site ?? WITHOUT_MAPS);
  // A lens that the site doesn't offer falls back: "local" with both flags false shows "timeline".
  // What was asked for stays in place.lens, and the effects below rely on that difference.
  const lens = lenses.includes(place.lens) ? place.lens : 'timeline';
  const { Content, Controls, chart } = LENSES[lens];
  // Hiding the chart doesn't unmount it; SiteChart is told through active instead. A lens marked
  // "opened" shows it only while isChartOpen is kept.
  const isChartShown = chart === 'always' || (chart === 'opened' && kept.isChartOpen);

  // As an effect event this sees the latest lens and callback without being a dependency, so a new
  // onSelectLens from the parent doesn't run the effect again.
  const followLens = useEffectEvent(() => {
    if (lens !== place.lens) place.onSelectLens(lens);
  });
  // The fallback is reported only after the record has been read. Before that, "local" may be
  // missing just because the flags aren't known yet, and telling the parent then would replace the
  // lens asked for with "timeline" for good.
  const isRead = record !== undefined;
  useEffect(() => {
    if (isRead) followLens();
  }, [isRead, lens, place.lens]);

  // What a release card asked of the Work Orders is over once they are left.
  const endVerification = useEffectEvent(() => keep({ verificationOrder: null }));
  // Goes by the lens asked for, not the one shown. It also runs on mount, so opening the site on
  // another lens clears the order too.
  useEffect(() => {
    if (place.lens !== 'work_orders') endVerification();
  }, [place.lens]);

  return (
    <NoticesContext value={notices.site}>
      <WorkspaceContext value={{ ...place, lens, panelId, kept, keep }}>
        <section ref={screen} aria-label="Site">
          <SiteWorkspaceHeader siteUid={siteUid} lenses={lenses} />
          <div className={styles.notices}>
            <NoticeBanners unread={error && `Could not load this site: ${inWords(error)}`} />
            <NoticesContext value={notices.orders}>
              <NoticeBanners dismissible />
            </NoticesContext>
          </div>
          <div className={styles.status}>
            <SiteHealthStrip siteUid={record?.site_uid ?? null} connections={record} />
            {Controls && <Controls siteUid={siteUid} />}
          </div>
          <TabPanel id={panelId} tab={lens} className={styles.lens}>
            {/* Stays while it is hidden, so that it comes back as it was left. */}
            <div id={`${panelId}-chart`} hidden={!isChartShown}>
              <SiteChart siteUid={siteUid} active={isChartShown} />
            </div>
            <NoticesContext value={lens === 'work_orders' ? notices.orders : notices.site}>
              <Content siteUid={siteUid} />
            </NoticesContext>
          </TabPanel>
        </section>
      </WorkspaceContext>
    </NoticesContext>
  );
}
