/*
 * Lays out the dates found for one region and year so they can be checked before saving, with a
 * warning when earlier ones would be replaced. It saves nothing itself: the button calls onSave,
 * and the parent reports a running save through isBusy.
 */
import type { AddHolidaysResult } from '#shared/daemon-registry/holidays.ts';
import { HOLIDAY_REGION_LABELS } from '#shared/holiday-regions.ts';
import { formatCalendarDate, localCalendarDay } from '../../../../components/format/dates.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { Table } from '../../../../components/pieces/table.tsx';

interface HolidayPreviewProps {
  found: AddHolidaysResult;
  isBusy: boolean;
  onSave: () => void;
}

/** The dates as they were understood, and what they would take the place of. */
export function HolidayPreview({ found, isBusy, onSave }: HolidayPreviewProps) {
  // The table below uses the date as row key, so each date should occur once in holidays.
  const { region, year, holidays, replaces } = found;
  // Shared by the table label, the warning and the button, so all three name the same region and
  // year.
  const list = `${HOLIDAY_REGION_LABELS[region]} ${year}`;
  return (
    <>
      <Table
        label={`Dates to add for ${list}`}
        rows={holidays}
        rowKey={({ date }) => date}
        columns={[
          { id: 'date', heading: 'Date', width: 128, cell: ({ date }) => formatCalendarDate(date) },
          { id: 'name', heading: 'Name', cell: ({ name }) => name },
        ]}
      />
      {replaces && (
        <Banner tone="warn">
          Saving replaces the {plural(replaces.count, 'date')} you added for {list} on{' '}
          {addedOnText(replaces.addedAt)}.
        </Banner>
      )}
      <Button disabled={isBusy && 'The dates are being saved.'} onClick={onSave}>
        Save {plural(holidays.length, 'date')} for {list}
      </Button>
    </>
  );
}

/** The day of an instant on this computer. Any other text stays as it is. */
function addedOnText(timestamp: string): string {
  // Unreadable text gives an invalid date rather than an exception, so its time is tested for NaN
  // before anything is formatted.
  const instant = new Date(timestamp);
  return Number.isNaN(instant.getTime()) ? timestamp : formatCalendarDate(localCalendarDay(instant));
}
