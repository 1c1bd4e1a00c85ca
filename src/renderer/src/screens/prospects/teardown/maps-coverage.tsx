/*
 * Edits the centre, radius and size of the planned Maps grid and draws the plan beside the fields.
 * The numbers are kept as typed text in the form's values, and GridPlan gets the radius converted
 * on each render. Every edit goes through change, which withdraws the price asked for the earlier
 * grid. TeardownForm mounts this only while paid checks are included, but the values live in
 * useTeardown and outlast it.
 */
import { MapPin } from 'lucide-react';
import type { ClipboardEvent } from 'react';
import { Choice } from '../../../components/pieces/choice.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { NumberField } from '../../../components/pieces/text-field.tsx';
import { parseCoordinates } from '../../../components/site/coordinates.ts';
import { GridPlan } from './grid-plan.tsx';
import styles from './maps-coverage.module.css';
import type { Teardown } from './use-teardown.ts';

/**
 * The literal values give the choice the type 5 | 7 that gridSize and GridPlan require. The labels
 * state the square of the size, 5 × 5 = 25, and must be changed along with it.
 */
const SIZES = [
  { value: 5, label: '5×5 (25 pins)' },
  { value: 7, label: '7×7 (49 pins)' },
] as const;

/** Where the map grid is to be, and how far it is to reach. */
export function MapsCoverage({ values, change }: Pick<Teardown, 'values' | 'change'>) {
  /** A pair or a link fills both fields. Anything else is pasted as it is. */
  function pasteCentre(event: ClipboardEvent) {
    const read = parseCoordinates(event.clipboardData.getData('text/plain'));
    // Returning before preventDefault leaves the paste to the browser, so a single number still
    // lands in the one field.
    if (!read.ok) return;
    // Otherwise the browser would also insert the raw pair or link into the field that has the
    // focus.
    event.preventDefault();
    // Both go in one change, so the centre is never half old and half new.
    change({ latitude: String(read.value.lat), longitude: String(read.value.lng) });
  }
  // Choosing the size already set is ignored, because change would throw away a valid price for
  // nothing. The plan follows the radius text: '10' with size 5 gives 2 × 10 / 4 = 5 km spacing,
  // while text that is no number becomes NaN.
  return (
    <Section
      level={3}
      icon={MapPin}
      title="Maps coverage"
      className={styles.coverage}
      actions={
        <Choice
          label="Maps grid size"
          options={SIZES}
          value={values.gridSize}
          data-offline-ok=""
          onChange={(gridSize) => gridSize !== values.gridSize && change({ gridSize })}
        />
      }
    >
      <div className={styles.area}>
        <div className={styles.centre}>
          <p className="small muted">
            Choose a suggested Australian suburb or paste a coordinate pair into either field. Leave both
            blank to skip Maps.
          </p>
          <NumberField
            label="Latitude"
            aria-label="Centre latitude"
            placeholder="-31.9505"
            value={values.latitude}
            onChange={(latitude) => change({ latitude })}
            onPaste={pasteCentre}
          />
          <NumberField
            label="Longitude"
            aria-label="Centre longitude"
            placeholder="115.8605"
            value={values.longitude}
            onChange={(longitude) => change({ longitude })}
            onPaste={pasteCentre}
          />
          <NumberField label="Radius (km)" value={values.radius} onChange={(radius) => change({ radius })} />
        </div>
        <GridPlan size={values.gridSize} radius={Number(values.radius)} />
      </div>
    </Section>
  );
}
