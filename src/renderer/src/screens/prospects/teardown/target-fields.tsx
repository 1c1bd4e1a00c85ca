/*
 * Collects the site, the business, its trade and its suburb, and fills in the map centre when the
 * suburb is one of the listed localities. The suburb field offers the labels from localities.ts
 * through a datalist, yet accepts other text as well. Each edit is passed to change, so it also
 * withdraws a shown price. The centre it sets is the same pair of values that MapsCoverage edits.
 */
import { memo, useId } from 'react';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { AU_LOCALITY_OPTIONS, findLocality } from './localities.ts';
import styles from './teardown-form.module.css';
import type { Teardown } from './use-teardown.ts';

/** Whose site is looked at, and what its customers search for. */
export function TargetFields({ values, change }: Pick<Teardown, 'values' | 'change'>) {
  // Ties the suburb field's list attribute to the datalist by an id unique to this instance.
  const suggestions = useId();

  /** A suggested suburb brings its centre, and takes it away again. One typed for another suburb stays. */
  function handleLocalityChange(suburb: string) {
    // The lookup ignores case and outer spaces, so 'joondalup wa' is found as well as the full
    // label.
    const found = findLocality(suburb);
    // Without a match both become empty strings, which is how the form says there is no centre.
    const [latitude = '', longitude = ''] = found?.center.map((degrees) => degrees.toFixed(4)) ?? [];
    // values.suburb is still the text before this edit. Going from 'Joondalup, WA 6027' to
    // 'Joondalup, WA 602' therefore clears the centre; at the next keystroke neither text matches,
    // and the coordinates are left alone.
    const isFilled = found ?? findLocality(values.suburb);
    change({ suburb, ...(isFilled && { latitude, longitude }) });
  }
  return (
    <div className={styles.target}>
      <TextField
        label="Website"
        required
        placeholder="coastal-roofing.example"
        inputMode="url"
        autoCapitalize="none"
        spellCheck={false}
        value={values.website}
        onChange={(website) => change({ website })}
      />
      <TextField
        label={
          <>
            Business name <span className="muted">(optional)</span>
          </>
        }
        placeholder="Coastal Roofing"
        value={values.businessName}
        onChange={(businessName) => change({ businessName })}
      />
      <TextField
        label="Trade or main service"
        required
        placeholder="Roof restoration"
        value={values.trade}
        onChange={(trade) => change({ trade })}
      />
      <TextField
        label="Suburb"
        required
        placeholder="Joondalup, WA 6027"
        autoComplete="off"
        list={suggestions}
        value={values.suburb}
        onChange={handleLocalityChange}
      />
      <LocalityOptions id={suggestions} />
    </div>
  );
}

/** Drawn once: typing doesn't change what can be suggested. */
const LocalityOptions = memo(function LocalityOptions({ id }: { id: string }) {
  // The id is the only prop and stays the same between renders, so memo skips the whole list on
  // each keystroke.
  return (
    <datalist id={id}>
      {AU_LOCALITY_OPTIONS.map(({ label }) => (
        <option key={label} value={label} />
      ))}
    </datalist>
  );
});
