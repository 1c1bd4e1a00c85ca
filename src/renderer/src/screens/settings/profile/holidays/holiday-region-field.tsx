/*
 * Lets the owner choose the state or territory whose holidays a site's timeline shows, and holds
 * the form for the owner's own dates. One holidays.list call feeds both the select and
 * OwnHolidaysForm. A choice is sent at once on change, without a save button, and its result is
 * told through the notices.
 */
import { HOLIDAY_REGION_LABELS, HOLIDAY_REGIONS, type HolidayRegion } from '#shared/holiday-regions.ts';
import { NoticeBoard } from '../../../../acts/notice-board.tsx';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { useSectionFocus } from '../../../../components/keyboard/use-section-focus.ts';
import { NoticeBanners } from '../../../../components/pieces/notice-banners.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import forms from '../../form.module.css';
import { UnreadableNotices } from '../../unreadable-notices.tsx';
import { OwnHolidaysForm } from './own-holidays-form.tsx';

/**
 * Built once, as the regions and their labels do not depend on the site.
 */
const REGIONS = HOLIDAY_REGIONS.map((region) => ({ value: region, label: HOLIDAY_REGION_LABELS[region] }));

/** Whose public holidays a site's timeline shows. */
export function HolidayRegionField({ siteUid }: { siteUid: string }) {
  // Saving does not reload this call itself; the new region shows once the timeline domain is
  // invalidated and the list is read again.
  const list = useCall('holidays.list', { siteUid }, { siteUid, invalidateDomains: ['timeline'] });
  const notices = useNotices();
  const saving = useAct('Could not save the state or territory.');
  const sectionFocus = useSectionFocus();
  // Coverage stays undefined until the list has been read, which is what keeps the select disabled
  // and showing a single placeholder option.
  const { coverage, ownYears = [] } = list.data ?? {};

  async function save(region: HolidayRegion | null) {
    await saving.run(async () => {
      // Cleared before the request, so an earlier "Showing…" notice does not stand beside the
      // error if this save fails.
      notices.clear('notice');
      await invoke('holidays.setRegion', { siteUid, region });
      notices.tell(
        region
          ? `Showing national and ${HOLIDAY_REGION_LABELS[region]} holidays.`
          : 'Showing national holidays only.',
      );
    });
  }
  // The select works with text values, so no region is an empty value here and is turned back into
  // null before saving.
  const none = { value: '', label: 'None (national holidays only)' } as const;
  // Uses the same empty value as the select falls back to without coverage, so this text is what
  // appears selected while loading or after a failed read.
  const unread = { value: '', label: list.error ? 'Could not be read' : 'Loading…' } as const;
  return (
    <Section level={3} title="Public Holidays" {...sectionFocus}>
      <div className={forms.lines}>
        <UnreadableNotices items={[{ what: 'the public holidays', query: list }]} />
        <div className={forms.form}>
          <SelectField
            label="State or territory"
            disabled={!coverage || saving.isBusy}
            options={coverage ? [none, ...REGIONS] : [unread]}
            value={coverage?.region ?? ''}
            onChange={(region) => save(region || null)}
          />
        </div>
        <p className="small muted">
          Holidays are shaded lightly on the timeline for context. They never raise an alert or change a
          detector.
          {coverage?.coversWindow === false &&
            ' The bundled holiday data does not cover all of the window shown.'}
        </p>
        <NoticeBanners />
      </div>
      <NoticeBoard>
        <OwnHolidaysForm region={coverage?.region ?? null} ownYears={ownYears} />
      </NoticeBoard>
    </Section>
  );
}
