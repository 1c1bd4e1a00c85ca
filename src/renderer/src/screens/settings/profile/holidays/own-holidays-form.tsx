/*
 * Lets the owner enter a year of public holidays by hand, look at what would be stored, and then
 * save it. Region, year, text and note are combined on each render into one dates object, or null
 * while something is missing. Submitting the form sends that object as a dry run, and the answer
 * is kept together with the dates it was given for. The preview, and with it the save button,
 * shows while the current dates still equal the checked ones. Removing a stored year shares the
 * same act, so checking, saving and removing all report busy together.
 */
import { type FormEvent, useState } from 'react';
import type { BridgeInput, BridgeResult } from '#bridge/bridge-types.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { OwnHolidayYear } from '#shared/daemon-registry/holidays.ts';
import {
  HOLIDAY_LIST_PUBLISHERS,
  HOLIDAY_REGION_LABELS,
  HOLIDAY_REGIONS,
  type HolidayRegion,
} from '#shared/holiday-regions.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { plural } from '../../../../components/format/figures.ts';
import { useSectionFocus } from '../../../../components/keyboard/use-section-focus.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { FileButton } from '../../../../components/pieces/file-button.tsx';
import { NoticeBanners } from '../../../../components/pieces/notice-banners.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { TextAreaField } from '../../../../components/pieces/text-area-field.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import forms from '../../form.module.css';
import { HolidayPreview } from './holiday-preview.tsx';
import styles from './holidays.module.css';
import { OwnYears } from './own-years.tsx';

interface OwnHolidaysFormProps {
  /** The site's */
  region: HolidayRegion | null;
  ownYears: readonly OwnHolidayYear[];
}

/**
 * The part that the dry run and the real save have in common, so both send the same dates and
 * differ in the flag alone.
 */
type Dates = Omit<BridgeInput<'holidays.add'>, 'dryRun'>;

/**
 * Compared with file.size, which counts bytes and is known before any of the file is read.
 */
const MOST_BYTES = 20_000;
/**
 * The empty first option stands for no region; the select cannot hold null, so null and '' are
 * converted both ways where it is used.
 */
const REGIONS = [
  { value: '', label: 'Choose…' },
  ...HOLIDAY_REGIONS.map((region) => ({ value: region, label: HOLIDAY_REGION_LABELS[region] })),
] as const;
const PUBLISHERS = HOLIDAY_REGIONS.map((region) => `${HOLIDAY_LIST_PUBLISHERS[region]} (${region})`);
/**
 * Serves as the starting state, as the type of the text fields and as what the form goes back to
 * after saving.
 */
const NO_TEXTS = { year: '', csv: '', note: '' };

/** Takes a year of holidays that the product's own data lacks. Nothing is saved that wasn't shown before. */
export function OwnHolidaysForm({ region: regionOfSite, ownYears }: OwnHolidaysFormProps) {
  const notices = useNotices();
  const act = useAct('The dates could not be saved.');
  const sectionFocus = useSectionFocus();
  /** Follows the site until another is chosen here. */
  const [picked, setPicked] = useState<HolidayRegion | null | undefined>();
  const [texts, setTexts] = useState(NO_TEXTS);
  // Keeps the dates beside the answer, so an answer that arrives after further typing is not taken
  // for one about the newer text.
  const [checked, setChecked] = useState<{ dates: Dates; found: BridgeResult<'holidays.add'> } | null>(null);

  // Undefined means nothing was chosen here, null that the blank option was. Using ?? instead
  // would bring the site's region back as soon as somebody picks “Choose…”.
  const region = picked === undefined ? regionOfSite : picked;
  // A new object on each render, which is why the comparison below goes by content. Changing the
  // year from 2025 to 2026 hides the preview, and typing 2025 again brings it back without another
  // call.
  const dates = datesToAdd(region, texts);
  // What was checked counts for those very dates only.
  const preview = checked && JSON.stringify(checked.dates) === JSON.stringify(dates) ? checked.found : null;

  function edit(part: Partial<typeof NO_TEXTS>) {
    setTexts((before) => ({ ...before, ...part }));
    clearMessage();
  }

  // An earlier result or failure no longer describes the form once something in it has changed.
  function clearMessage() {
    notices.clear('notice');
    notices.clear('failure');
  }

  // Puts the file's text in the same box that is typed into, replacing what was there, so it
  // passes through the same check and preview as typed dates.
  async function readFile(file: File) {
    notices.clear('notice');
    await act.run(async () => {
      // Thrown inside act.run, so it is handled like a failed call, and the text already in the
      // box stays.
      if (file.size > MOST_BYTES) {
        throw new Error('That file is too large for one year of holidays (more than 20,000 characters).');
      }
      edit({ csv: await file.text() });
    });
  }

  // Asks for a dry run, whose answer feeds the preview. The dates are those of the render in which
  // the form was submitted, even if the fields change during the call.
  async function check(event: FormEvent) {
    event.preventDefault();
    if (!dates) return;
    notices.clear('notice');
    // Dropped before the call, so a failed check leaves no older preview on screen.
    setChecked(null);
    await act.run(async () => {
      setChecked({ dates, found: await invoke('holidays.add', { ...dates, dryRun: true }) });
    });
  }

  // Reached from the preview, which shows only while the current dates equal the checked ones, so
  // what is sent here is what was previewed.
  async function save() {
    if (!dates) return;
    await act.run(async () => {
      const saved = await invoke('holidays.add', dates);
      const count = plural(saved.holidays.length, 'date');
      notices.tell(
        `Saved ${count} for ${HOLIDAY_REGION_LABELS[saved.region]} ${saved.year} as your own entries.`,
      );
      // The year stays, ready for another state's list. Emptying the dates makes datesToAdd give
      // null, which also takes the preview away.
      setTexts(({ year }) => ({ ...NO_TEXTS, year }));
    });
  }

  // The props that tie one text field to its key in the state; each change goes through edit and
  // so clears old messages.
  const text = (key: keyof typeof NO_TEXTS) => ({
    autoComplete: 'off',
    value: texts[key],
    onChange: (value: string) => edit({ [key]: value }),
  });
  return (
    <section aria-label="Your own dates" className={styles.own} {...sectionFocus}>
      <header>
        <h4 className="strong">Your own dates</h4>
        <p className="small muted">
          {PRODUCT_NAME} bundles official lists only where their terms allow it, so some states and
          territories have no data for recent years. You can add the dates yourself for a year {PRODUCT_NAME}{' '}
          does not cover: copy them from the list your state or territory publishes, one line each as{' '}
          <code className="mono">YYYY-MM-DD,name</code>. They stay on this computer, are marked as added by
          you, and are never shipped or shared. Lists are published by {PUBLISHERS.join(', ')}.
        </p>
      </header>
      <OwnYears
        years={ownYears}
        act={act}
        onRemoved={() => {
          // It may say that it replaces the very dates.
          setChecked(null);
        }}
      />
      <form className={forms.form} onSubmit={check}>
        <SelectField
          label="State or territory"
          options={REGIONS}
          value={region ?? ''}
          onChange={(chosen) => {
            // The blank option becomes null rather than undefined, so the site's region does not
            // take over again.
            setPicked(chosen || null);
            clearMessage();
          }}
        />
        <TextField label="Year" inputMode="numeric" maxLength={4} {...text('year')} />
        <div className={`${forms.lines} ${forms.wide}`}>
          <TextAreaField label="Dates (one per line: date,name)" rows={5} mono {...text('csv')} />
          <FileButton
            size="small"
            accept=".csv,text/csv,text/plain"
            fileLabel="CSV file of holidays"
            disabled={act.isBusy}
            onChoose={readFile}
          >
            Or pick a CSV file
          </FileButton>
        </div>
        <div className={forms.wide}>
          <TextField label="Where the dates came from (optional)" maxLength={300} {...text('note')} />
        </div>
        <footer className={forms.foot}>
          <Button type="submit" disabled={!dates || (act.isBusy && 'The dates are being checked.')}>
            Check the dates
          </Button>
        </footer>
      </form>
      {preview && <HolidayPreview found={preview} isBusy={act.isBusy} onSave={save} />}
      <NoticeBanners />
    </section>
  );
}

/** Null while something is missing. */
function datesToAdd(region: HolidayRegion | null, { year, csv, note }: typeof NO_TEXTS): Dates | null {
  // The year needs exactly four digits once trimmed: ' 2026 ' passes, '26' gives null. Whether the
  // lines are valid dates is not looked at here.
  if (!region || !/^\d{4}$/.test(year.trim()) || csv.trim() === '') return null;
  // Number ignores the spaces around the year, so ' 2026 ' becomes 2026. The dates go out as
  // typed, while a blank note becomes null.
  return { region, year: Number(year), csv, sourceNote: note.trim() || null };
}
