/*
 * Lets the owner log a release by hand, either from nothing or from a page that was seen changed.
 * The origin sets the starting texts; after that the typed pages drive the rest, deciding the
 * wording of the freeze box, its value until the owner chooses, and the prefixes that are saved.
 * Saving goes through `act`, and the form reports and closes only when that succeeds.
 */
import { type FormEvent, type KeyboardEvent, useId, useState } from 'react';
import { FREEZE_EXPLAINED, releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { formatCalendarDate, localCalendarDay } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Panel } from '../../../../components/pieces/section.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import { useSite } from '../../../../components/site/site-queries.ts';
import styles from './log-release-form.module.css';
import { type ChangedPage, RELEASE_DATE_FIELD, RELEASE_STAYS } from './release-draft.ts';
import { pagesMeant, parseReleasePages, releaseFreezeOn } from './release-pages.ts';

/**
 * Limits typing in the label field and also cuts the suggested label, which no typing limit would
 * shorten.
 */
const MOST_CHARACTERS = 160;

interface LogReleaseFormProps {
  siteUid: string;
  /** Null for a release that the owner logs unasked */
  fromChange: ChangedPage | null;
  onClose: () => void;
}

/** Logs what went live on a day, so that the weeks before and after it can be compared. */
export function LogReleaseForm({ siteUid, fromChange, onClose }: LogReleaseFormProps) {
  // Built once, so the form keeps this exact object to tell whether anything was typed. A later
  // `fromChange` does not refill an open form.
  const [start] = useState(() => startingTexts(fromChange));
  const [texts, setTexts] = useState(start);
  // Null means the box has not been touched. Kept apart from the texts, so ticking it alone does
  // not stop Escape from closing the form.
  const [freezeChoice, setFreezeChoice] = useState<boolean | null>(null);
  const act = useAct('Could not log release.');
  const notices = useNotices();
  // Ties the date field to the paragraph that explains why the date is empty; without a change
  // there is no such paragraph and the link is left off.
  const explanationId = useId();

  const { date, label, commit } = texts;
  // Gives a text field its value and its change handler by key, so the four fields share one state
  // object.
  const field = (key: keyof typeof texts) => ({
    value: texts[key],
    onChange: (value: string) => setTexts((before) => ({ ...before, [key]: value })),
  });
  // The typed text is parsed and then read against the site's data. This result, not the raw text,
  // is what gets saved and what the freeze is judged by.
  const pages = pagesMeant(useSite(siteUid).data, parseReleasePages(texts.pages));
  const namesPages = releaseNamesPages(pages);
  const freezes = releaseFreezeOn(pages, freezeChoice);

  /** Undoes the opening, while nothing would be lost with it. */
  function leaveUntouched({ key }: KeyboardEvent) {
    // A comparison by reference: once a field was edited the object is a new one, even if its text
    // is back to the start.
    if (key === 'Escape' && texts === start) onClose();
  }

  async function save(event: FormEvent) {
    event.preventDefault();
    // The label is trimmed because a required field accepts spaces alone, and such a label would
    // be saved as an empty one.
    if (!date || !label.trim()) return;
    // A blank commit field is sent as null, not as an empty string. The freeze is sent as the box
    // shows it, so an untouched box is saved with its worked-out value.
    const isSaved = await act.run(() =>
      invoke('releases.create', {
        siteUid,
        releaseDate: date,
        label: label.trim(),
        commitSha: commit.trim() || null,
        affectedPrefixes: pages,
        freezeActive: freezes,
        notes: null,
      }),
    );
    // On failure the form stays open with its texts, so the owner can try again.
    if (!isSaved) return;
    notices.tell('Release logged on timeline.');
    onClose();
  }

  return (
    <Panel className={styles.panel}>
      <form aria-label="Log a release" className={styles.form} onSubmit={save} onKeyDown={leaveUntouched}>
        {fromChange && (
          <p id={explanationId} className={styles.whole}>
            Drumel detected this change on {formatCalendarDate(fromChange.day)}. Enter the date it actually
            went live and review the page scope before saving.
            {fromChange.queryOmitted && ' This path covers all URL parameter variants.'}
            {fromChange.path === '/' && ' The root path covers the whole site.'}
          </p>
        )}
        <TextField
          id={RELEASE_DATE_FIELD}
          type="date"
          label="Release Date"
          describedBy={fromChange ? explanationId : undefined}
          required
          {...field('date')}
        />
        <TextField
          label="Release Label"
          hint={RELEASE_STAYS}
          placeholder="e.g. Refresh service pages + schema alignment"
          maxLength={MOST_CHARACTERS}
          required
          {...field('label')}
        />
        <TextField label="Commit SHA (optional)" placeholder="a1b2c3d" mono {...field('commit')} />
        <div className={styles.whole}>
          <TextField
            label="Pages changed (comma-separated; leave empty for the whole site)"
            placeholder="/services/, /pricing/"
            mono
            {...field('pages')}
          />
        </div>
        <footer>
          <div data-tip={FREEZE_EXPLAINED}>
            <Checkbox
              label={
                namesPages
                  ? 'Freeze these pages until the read-back date'
                  : 'Freeze the whole site until the read-back date'
              }
              hint={freezeMeaning(freezes, namesPages)}
              checked={freezes}
              onChange={setFreezeChoice}
            />
          </div>
          <Button onClick={onClose} data-offline-ok="">
            Cancel
          </Button>
          <Button type="submit" disabled={act.isBusy && 'The release is being saved.'}>
            Save Release
          </Button>
        </footer>
      </form>
    </Panel>
  );
}

/** When a page was seen changed is not when that went live: the owner has to say it. */
function startingTexts(fromChange: ChangedPage | null) {
  // Logged unasked, a release starts with today's date and no pages.
  if (!fromChange) return { date: localCalendarDay(), label: '', commit: '', pages: '' };
  const { path } = fromChange;
  // The date is left empty, so the form cannot be saved until the owner gives one. "Updated "
  // takes 8 characters, so a path longer than 152 is cut in the label, while the pages field keeps
  // it whole.
  return { date: '', label: `Updated ${path}`.slice(0, MOST_CHARACTERS), commit: '', pages: path };
}

/**
 * Four cases from two flags. With the freeze on, the text says whether the named pages or the
 * whole site is held; with it off, it says that nothing is held and, where no pages are named, how
 * to hold the whole site.
 */
function freezeMeaning(freezes: boolean, namesPages: boolean): string {
  if (freezes) {
    return `New Work Orders for ${namesPages ? 'these pages' : 'every page of this site'} are held until then.`;
  }
  return namesPages
    ? 'Nothing is held. Other changes to these pages can blur the read-back.'
    : 'No pages named, so nothing is held. Tick the box to hold the whole site.';
}
