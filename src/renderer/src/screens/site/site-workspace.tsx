import { RefreshCw } from 'lucide-react';
import { useEffect, useEffectEvent, useId } from 'react';
import { NoticeBoard } from '../../acts/notice-board.tsx';
import { reloadSite } from '../../bridge/shared-query.ts';
import { IconButton } from '../../components/pieces/button.tsx';
import { NoticeBanners } from '../../components/pieces/notice-banners.tsx';
import { ScreenHead, ScreenTools } from '../../components/pieces/screen-head.tsx';
import { TabPanel, Tabs } from '../../components/pieces/tabs.tsx';
import { SiteHealthStrip } from '../../components/site/site-health-strip.tsx';
import { usePortfolio } from '../../components/site/use-portfolio.ts';
import { LENSES } from './lenses.ts';
import { SITE_LENS_TITLES, siteLenses } from './site-lenses.ts';
import styles from './site-workspace.module.css';
import { useSite } from './use-site.ts';
import { type SitePlace, useKept, WorkspaceContext } from './workspace.ts';

interface SiteWorkspaceProps extends SitePlace {
  siteUid: string;
}

const WITHOUT_MAPS = { has_gbp: false, has_local_grid: false };

/** One site: its head, and one lens on it at a time. */
export function SiteWorkspace(place: SiteWorkspaceProps) {
  const { siteUid } = place;
  const { kept, keep } = useKept();
  const panelId = useId();
  const { data: record, error } = useSite(siteUid);
  const row = usePortfolio().data?.rows.find(({ site_uid }) => site_uid === siteUid);
  const site = record ?? row;
  const lenses = siteLenses(site ?? WITHOUT_MAPS);
  const lens = lenses.includes(place.lens) ? place.lens : 'timeline';
  const { Content, Controls } = LENSES[lens];

  const followLens = useEffectEvent(() => {
    if (lens !== place.lens) place.onSelectLens(lens);
  });
  const isRead = record !== undefined;
  useEffect(() => {
    if (isRead) followLens();
  }, [isRead, place.lens]);

  return (
    <NoticeBoard>
      <WorkspaceContext value={{ ...place, lens, kept, keep }}>
        <section aria-label="Site">
          <ScreenHead
            title={site?.name ?? 'Site'}
            note={site?.domain}
            actions={
              <IconButton icon={RefreshCw} label="Reload site data" onClick={() => reloadSite(siteUid)} />
            }
          />
          <ScreenTools>
            <Tabs
              label="Site workspace lenses"
              panel={panelId}
              tabs={lenses.map((id) => ({ id, label: SITE_LENS_TITLES[id] }))}
              selected={lens}
              onSelect={place.onSelectLens}
            />
          </ScreenTools>
          <div className={styles.above}>
            <NoticeBanners unread={error && `Could not load this site: ${error.message}`} />
            <div className={styles.status}>
              <SiteHealthStrip siteUid={record?.site_uid ?? null} connections={record} />
              {Controls && <Controls siteUid={siteUid} />}
            </div>
          </div>
          <TabPanel id={panelId} tab={lens}>
            <Content siteUid={siteUid} />
          </TabPanel>
        </section>
      </WorkspaceContext>
    </NoticeBoard>
  );
}
