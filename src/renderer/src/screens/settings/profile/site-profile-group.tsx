import { NoticeBoard } from '../../../acts/notice-board.tsx';
import { useSite } from '../../../components/site/site-queries.ts';
import type { SiteGroupProps } from '../group-components.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import { HolidayRegionField } from './holidays/holiday-region-field.tsx';
import { SiteLocationEditor } from './places/site-location-editor.tsx';
import { ProfileForm } from './profile-form.tsx';
import { TrackedQueriesEditor } from './queries/tracked-queries-editor.tsx';
import { ServiceAreasEditor } from './service-areas-editor.tsx';
import { SiteTimeZoneField } from './site-time-zone-field.tsx';

/** Who a site belongs to, where its data come from, and where and for what it is looked for. */
export function SiteProfileGroup({ siteUid }: SiteGroupProps) {
  const site = useSite(siteUid);
  return (
    <>
      <UnreadableNotices items={[{ what: 'this site’s settings', query: site }]} />
      <ProfileForm siteUid={siteUid} />
      <ServiceAreasEditor siteUid={siteUid} />
      <NoticeBoard>
        <SiteLocationEditor siteUid={siteUid} />
      </NoticeBoard>
      <NoticeBoard>
        <TrackedQueriesEditor siteUid={siteUid} />
      </NoticeBoard>
      <NoticeBoard>
        <SiteTimeZoneField siteUid={siteUid} />
      </NoticeBoard>
      <NoticeBoard>
        <HolidayRegionField siteUid={siteUid} />
      </NoticeBoard>
    </>
  );
}
