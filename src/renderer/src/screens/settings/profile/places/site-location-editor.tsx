/*
 * Edits the places of a site one at a time, along with the address and search codes that they
 * share. The form is the stored place with the typed values laid over it, and the typed values
 * carry the id of the place they were meant for, so they are never shown over another. Saving and
 * deleting both return the new settings, which are put straight into the list that the form is
 * derived from. Switching places discards what was typed.
 */
import { MapPin, Trash2 } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { SiteLocation } from '#bridge/calls/places-calls.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { useSectionFocus } from '../../../../components/keyboard/use-section-focus.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { NoticeBanners } from '../../../../components/pieces/notice-banners.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import { UnreadBanner } from '../../../../components/pieces/unread-banner.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import { useSite } from '../../../../components/site/site-queries.ts';
import forms from '../../form.module.css';
import { useTyped } from '../../use-typed.ts';
import { AU_LOCATION_CODE, checkLocationDraft, type LocationForm, storedForm } from './location-form.ts';
import { PasteCoordinates } from './paste-coordinates.tsx';
import styles from './site-location-editor.module.css';

/**
 * A select works with text, whereas the form holds the number 5 or 7, so the value is converted in
 * both directions below.
 */
const GRIDS = [
  { value: '5', label: '5×5 (25 points)' },
  { value: '7', label: '7×7 (49 points)' },
] as const;

/**
 * The pasted text is kept only to show it again and say what was read from it; saving sends the
 * latitude and longitude fields instead.
 */
type TypedLocation = LocationForm & { pasted: string };

/** Where the business is, one place at a time, and where its paid searches are run from. */
export function SiteLocationEditor({ siteUid }: { siteUid: string }) {
  const list = useCall('locations.list', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
  // Empty until the site is read, in which case a new place starts without a name and the question
  // before deleting says “this site”.
  const siteName = useSite(siteUid).data?.name ?? '';
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const saving = useAct('Could not save the location.');
  const removal = useAct('Could not remove the location.');
  const sectionFocus = useSectionFocus();
  /** The place in the form; the first one until another is chosen or added. */
  const [shownId, setShownId] = useState<string | 'first' | 'new'>('first');
  // Holds the edited fields alone, so those left untouched keep following the stored settings.
  const { typed, type, saved, restart } = useTyped<TypedLocation>();

  const settings = list.data;
  const locations = settings?.locations ?? [];
  // An id that is no longer in the list falls back to the first place, and an empty list gives
  // null, which is treated as a new place.
  const shown =
    shownId === 'new' ? null : (locations.find(({ id }) => id === shownId) ?? locations[0] ?? null);
  // Null for a new place, the same as the id of an empty draft, so that typed values for a new
  // place can be told from those for a stored one.
  const shownPlace = shown?.id ?? null;
  // Another may have taken its place, since agents change places too.
  const isOfShown = typed.id === undefined || typed.id === shownPlace;
  // Later spreads win: blank pasted text, then what is stored, then what was typed. If the place
  // being edited was deleted elsewhere, typed.id no longer matches and the stored values of the
  // place now shown appear alone.
  const form = { pasted: '', ...storedForm(siteName, settings, shown), ...(isOfShown && typed) };

  // Stamps each edit with the place it was made for. Where older typing belongs to another place,
  // restart is used in place of type, so that the two don't mix.
  function change(values: Partial<TypedLocation>) {
    (isOfShown ? type : restart)({ ...values, id: shownPlace });
  }

  // The values given here carry no id, so they count for whichever place is shown next. That is
  // how the shared address gets into the form for another location.
  function show(id: string, values?: Partial<TypedLocation>) {
    setShownId(id);
    restart(values);
  }

  async function save(event: FormEvent) {
    event.preventDefault();
    // Without the stored settings the form shows defaults, and saving those could overwrite the
    // address and codes that are stored.
    if (!settings) return;
    notices.clear('notice');
    await saving.run(async () => {
      const checked = checkLocationDraft(form);
      // Thrown inside saving.run, so a refused draft is reported the way a failed call is, and
      // nothing is sent.
      if (!checked.ok) throw new Error(checked.message);
      const { lat, lng, radiusKm, locationCode, languageCode } = checked;
      // The id is sent for an existing place only; leaving it out is what makes this a new one.
      // The grid size and the checkbox need no check, since their controls give no other values.
      const after = await invoke('locations.save', {
        siteUid,
        ...(shown && { id: shown.id }),
        label: form.label.trim(),
        centerLat: lat,
        centerLng: lng,
        radiusKm,
        gridSize: form.gridSize,
        isSabHiddenAddress: form.hidesAddress,
        streetAddress: form.address.trim() || null,
        locationCode,
        languageCode,
      });
      notices.tell('Location saved.');
      // Shows the returned settings before the id is chosen from them, so that a new place is
      // found in the list rather than falling back to the first.
      list.show(after);
      // The newest comes last.
      setShownId(shown?.id ?? after.locations.at(-1)?.id ?? 'first');
      // Comes last: if the check or the call fails, this is not reached and the typed values
      // remain for another try.
      saved();
    });
  }

  // Takes the place as an argument, so the one named in the question is the one deleted, even if
  // another is shown by the time of the answer.
  async function remove(location: SiteLocation) {
    const isMeant = await confirm({
      title: `Delete the location “${location.label}”?`,
      body: `The saved location “${location.label}” and its coordinates are deleted from ${siteName || 'this site'}. Add it again to use it for Maps checks.`,
      confirmLabel: 'Delete location',
    });
    if (!isMeant) return;
    await removal.run(async () => {
      const after = await invoke('locations.delete', { siteUid, id: location.id });
      notices.tell(`Removed ${location.label}.`);
      list.show(after);
      // The deleted id must not stay chosen, and anything typed for that place goes with it.
      show('first');
    });
  }

  // Restricted to the fields held as text. The grid size and the checkbox have other types and
  // call change themselves.
  const field = (
    key: 'label' | 'address' | 'lat' | 'lng' | 'radiusKm' | 'locationCode' | 'languageCode',
  ) => ({
    autoComplete: 'off',
    value: form[key],
    // Goes through change rather than type, so that the edit is tied to the place shown.
    onChange: (text: string) => change({ [key]: text }),
  });
  return (
    <Section
      level={3}
      title="Business location"
      {...sectionFocus}
      note={
        locations.length > 1 && (
          <div role="group" aria-label="Location to edit" className={styles.places}>
            {locations.map(({ id, label }) => (
              <Button
                key={id}
                size="small"
                icon={MapPin}
                look="quiet"
                aria-pressed={id === shown?.id}
                onClick={() => show(id)}
              >
                <span className="clip">{label}</span>
              </Button>
            ))}
          </div>
        )
      }
    >
      <form aria-label="Business location" className={forms.form} onSubmit={save}>
        <p className={`muted ${forms.wide}`}>
          Maps grids are centred here. DataForSEO codes set where paid searches are run from.
        </p>
        {list.error && (
          <div className={forms.wide}>
            <UnreadBanner retry="Try again" onRetry={list.reload}>
              {inWords(list.error)}
            </UnreadBanner>
          </div>
        )}
        <TextField label="Business name (as on Google Maps)" {...field('label')} />
        <TextField
          label="Street address"
          placeholder="12 Example Street, Fremantle WA 6160"
          {...field('address')}
        />
        <div className={forms.wide}>
          <PasteCoordinates
            value={form.pasted}
            onChange={(pasted, place) =>
              change({ pasted, ...(place && { lat: String(place.lat), lng: String(place.lng) }) })
            }
          />
        </div>
        <TextField label="Latitude" mono inputMode="decimal" {...field('lat')} />
        <TextField label="Longitude" mono inputMode="decimal" {...field('lng')} />
        <TextField label="Service radius (km)" inputMode="decimal" {...field('radiusKm')} />
        <SelectField
          label="Default grid"
          options={GRIDS}
          value={`${form.gridSize}`}
          onChange={(size) => change({ gridSize: size === '7' ? 7 : 5 })}
        />
        <TextField
          label="DataForSEO location code"
          hint={`Australia is ${AU_LOCATION_CODE}.`}
          mono
          inputMode="numeric"
          {...field('locationCode')}
        />
        <TextField label="DataForSEO language code" mono {...field('languageCode')} />
        <div className={forms.wide}>
          <Checkbox
            label="The Google listing hides its address (service-area business)"
            checked={form.hidesAddress}
            onChange={(hidesAddress) => change({ hidesAddress })}
          />
        </div>
        {/* Beside the buttons: the head of so long a form may be out of sight. */}
        <div className={`${forms.lines} ${forms.wide}`}>
          <NoticeBanners />
        </div>
        <footer className={forms.foot}>
          <Button
            type="submit"
            disabled={
              settings
                ? saving.isBusy && 'The location is being saved.'
                : 'The saved locations have not been read yet.'
            }
          >
            {saving.isBusy ? 'Saving…' : 'Save location'}
          </Button>
          {shown && (
            <>
              <Button onClick={() => show('new', { address: form.address })}>Add another location</Button>
              <Button look="quiet" icon={Trash2} onClick={() => remove(shown)}>
                Remove
              </Button>
            </>
          )}
        </footer>
      </form>
      {dialog}
    </Section>
  );
}
