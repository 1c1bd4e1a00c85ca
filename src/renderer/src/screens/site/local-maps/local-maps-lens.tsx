/*
 * Puts together the local maps page: controls, the stored grid, and two cards side by side. Each
 * part gets just the site's id and looks after itself. The stored grid keeps the chosen search and
 * date, asks for the matching snapshot, and hands the radar callbacks that change the choice and
 * so start the next call.
 */
import { useRef, useState } from 'react';
import { useCall } from '../../../bridge/use-call.ts';
import { useKeptFocus } from '../../../components/keyboard/use-kept-focus.ts';
import { Answer } from '../../../components/pieces/answer.tsx';
import { Columns } from '../../../components/pieces/section.tsx';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import type { LensProps } from '../lenses.ts';
import { DirectoryListings } from './directory-listings.tsx';
import { GeoGridRadar } from './grid/geo-grid-radar.tsx';
import { GridControls } from './grid-controls.tsx';
import styles from './local-maps-lens.module.css';
import { ProfileFigures } from './profile-figures.tsx';

/** From where a local business is found on the map, and what its profile and the directories say. */
export function LocalMapsLens({ siteUid }: LensProps) {
  return (
    <>
      <GridControls siteUid={siteUid} />
      <StoredGrid siteUid={siteUid} />
      <Columns className={styles.cards}>
        <ProfileFigures siteUid={siteUid} />
        <DirectoryListings siteUid={siteUid} />
      </Columns>
    </>
  );
}

function StoredGrid({ siteUid }: LensProps) {
  // Empty at first, so the first call names neither a search nor a date and leaves the choice of
  // grid to the other side.
  const [chosen, setChosen] = useState<{ queryText?: string; observedDate?: string }>({});
  const snapshot = useCall(
    'geoGrid.snapshot',
    { siteUid, ...chosen },
    { invalidateDomains: ['ranks', 'runs'], siteUid },
  );
  // The last argument turns true once the call has brought data or an error.
  const place = useUsualHeight('map grid', 661, (snapshot.data ?? snapshot.error) !== undefined);
  // Another grid is drawn anew, so what it was chosen with is gone for a moment.
  const control = useRef('select');
  // Looks up the selector at the time it is called, inside the container that stays mounted,
  // because the control itself is replaced along with the radar.
  const keptFocus = useKeptFocus(() => place.ref.current?.querySelector<HTMLElement>(control.current));
  // Merges the new choice into the old one, so picking a date keeps the search picked earlier. The
  // selector is noted first, so that it already names the used control when the new grid is drawn;
  // as a ref it causes no render of its own.
  const choose = (choice: typeof chosen, by: string) => {
    control.current = by;
    setChosen({ ...chosen, ...choice });
  };
  return (
    <div className={styles.grid} {...place} {...keptFocus}>
      <Answer
        query={snapshot}
        unread="The map grid could not be read"
        loading={
          <p className="muted" aria-busy="true">
            Loading offline geo-grid telemetry…
          </p>
        }
      >
        {(grid) =>
          grid.availableDates.length === 0 ? (
            <EmptyState title="No geo-grid snapshot stored yet." />
          ) : (
            <GeoGridRadar
              key={JSON.stringify(chosen)}
              snapshot={grid}
              onSelectDate={(observedDate) => choose({ observedDate }, 'input[type="range"]')}
              onSelectQuery={(queryText) => choose({ queryText }, 'select')}
            />
          )
        }
      </Answer>
    </div>
  );
}
