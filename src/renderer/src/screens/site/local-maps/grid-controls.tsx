/*
 * Lets the user type or pick a Maps query and ask what a grid of a given size and mode would cost.
 * The bridge call supplies the centre of the grid and the tracked queries; without a centre no
 * price can be asked. Each preview button sends a dry run, and its answer is kept together with
 * the request that it belongs to, then handed to the price panel until that is closed. Collecting
 * finished results is a separate act that leaves the query and the price alone.
 */
import { useId, useState } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { collectFinished } from '../../../components/paid/collect-finished.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { LensError } from '../lens-error.tsx';
import type { LensProps } from '../lenses.ts';
import styles from './grid-controls.module.css';
import { GRID_FAILED, GridPrice, type PricedGrid } from './grid-price.tsx';

/**
 * Each entry becomes one button and is spread into the request as it stands, so its field names
 * must be those of the bridge call. Size and mode together form the key of the button, so no pair
 * may occur twice.
 */
const PREVIEWS = [
  { gridSize: 5, mode: 'queued' },
  { gridSize: 7, mode: 'queued' },
  { gridSize: 7, mode: 'live' },
] as const;
/**
 * Limits the shortcut buttons only; the suggestions of the text field still offer every tracked
 * query.
 */
const MOST_BUTTONS = 4;

/** Where a map grid is priced: nothing here buys one, except the confirmation of its price. */
export function GridControls({ siteUid }: LensProps) {
  const maps = useCall('site.localMaps', { siteUid }, { invalidateDomains: ['sites', 'ranks'], siteUid });
  const [query, setQuery] = useState('');
  // Holds the request beside its price, so the panel keeps describing what was priced even when
  // the user types another query afterwards.
  const [priced, setPriced] = useState<PricedGrid | null>(null);
  const pricing = useAct(GRID_FAILED);
  const collecting = useAct(GRID_FAILED);
  const notices = useNotices();
  const suggestions = useId();
  // The trimmed text decides whether the previews are enabled and is also what gets priced, so a
  // query of blanks counts as none.
  const queryText = query.trim();
  // The centre is undefined until the data is there and null when no location is set. Both disable
  // the previews, but only null brings up the hint about Settings.
  const { gridCenter, mapsQueries = [] } = maps.data ?? {};

  const askPrice = (size: (typeof PREVIEWS)[number]) =>
    pricing.run(async () => {
      // The assertion holds because the preview buttons are disabled without a centre; another
      // caller would have to check that first.
      const request = { queryText, radiusKm: gridCenter!.radiusKm, ...size };
      // The dry run asks for the price alone. The earlier price stays on screen until the new one
      // has arrived, and also if the call fails.
      setPriced({ request, price: await invoke('geoGrid.run', { siteUid, ...request, dryRun: true }) });
    });
  return (
    <>
      {maps.error && (
        <LensError what="the Maps targets" message={inWords(maps.error)} onRetry={maps.reload} />
      )}
      <div className={styles.controls}>
        <TextField
          layout="bare"
          label="Maps grid search query"
          placeholder={mapsQueries.length > 0 ? 'Choose or type a Maps query' : 'Type a Maps query'}
          autoComplete="off"
          maxLength={200}
          list={suggestions}
          value={query}
          onChange={setQuery}
        />
        <datalist id={suggestions}>
          {mapsQueries.map((tracked) => (
            <option key={tracked} value={tracked} />
          ))}
        </datalist>
        {queryText === '' && mapsQueries.length > 0 && (
          <div role="group" aria-label="Tracked Maps queries" className={styles.tracked}>
            {mapsQueries.slice(0, MOST_BUTTONS).map((tracked) => (
              <Button key={tracked} look="quiet" size="small" tip={tracked} onClick={() => setQuery(tracked)}>
                <span className="clip">{tracked}</span>
              </Button>
            ))}
          </div>
        )}
        <div className={styles.acts}>
          {PREVIEWS.map((size) => (
            <Button
              key={`${size.gridSize} ${size.mode}`}
              size="small"
              disabled={pricing.isBusy || !gridCenter || (queryText === '' && 'Choose a search query first.')}
              onClick={() => askPrice(size)}
            >
              Preview {size.gridSize}×{size.gridSize} cost ({size.mode})
            </Button>
          ))}
          {gridCenter === null && (
            <span className="small muted">
              Set the business location (coordinates) in Settings › Profile and data sources first.
            </span>
          )}
          <div className={styles.collect}>
            <Button
              size="small"
              disabled={pricing.isBusy}
              onClick={() => collecting.run(() => collectFinished(siteUid, notices, 'US$0.0000'))}
            >
              Collect finished results (US$0)
            </Button>
          </div>
        </div>
      </div>
      {priced && <GridPrice {...priced} onClose={() => setPriced(null)} />}
    </>
  );
}
