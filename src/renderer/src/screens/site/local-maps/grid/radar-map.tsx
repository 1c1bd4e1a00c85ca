/*
 * Draws the grid as an SVG radar whose pins work as buttons for pointer and keyboard. Pins and
 * suburbs arrive with their positions worked out, while the rings are computed during drawing from
 * the radius and those pins. Suburbs, rings and compass come first and are hidden from screen
 * readers, so the pins lie on top and are what gets read out. No state is held here: a click or
 * key reports an index through onSelect, and the selected index that comes back moves the halo and
 * the Tab stop.
 */
import { type KeyboardEvent, useId } from 'react';
import { nullText } from '../../../../components/format/figures.ts';
import { CENTRE, distanceRings, FRAME, type PlacedPin, pinVisual, type Suburb } from './radar-geometry.ts';
import styles from './radar-map.module.css';

interface RadarMapProps {
  gridSize: 5 | 7;
  radiusKm: number;
  top3HitCount: number | null;
  totalPins: number;
  pins: readonly PlacedPin[];
  suburbs: readonly Suburb[];
  /** The code of the suburb to stand out */
  activeCode: string | undefined;
  /**
   * An index into pins. The pin at this index alone gets a Tab stop, so with an index outside the
   * list the Tab key would reach none of them.
   */
  selected: number;
  onSelect(index: number): void;
  /**
   * Takes a function of the index hovered before, not a plain value: a pin that the pointer leaves
   * clears the hover only while it is still the hovered one, so it can't wipe out another pin's.
   */
  onHover(change: (before: number | null) => number | null): void;
}

/**
 * Looked up by the name of the pressed key. A key that is missing here gives undefined, which
 * press tests for before it moves.
 */
const STEPS: Readonly<Record<string, readonly [rows: number, cols: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** The grid on rings of distance, without a map: every pin tells the site's place there. */
export function RadarMap(props: RadarMapProps) {
  const { gridSize, radiusKm, pins, suburbs, activeCode, selected, onSelect, onHover } = props;
  // Goes into the ids of the clip path and the pattern, because url(#…) searches the whole page
  // and two radars would otherwise share them.
  const id = useId();

  // Home goes to the middle of the list, for 25 pins floor(12.5) = 12. Enter and Space choose the
  // pin itself, as next starts out as index. Other keys, Tab among them, return early and keep
  // their usual effect.
  function press(event: KeyboardEvent<SVGGElement>, index: number) {
    const { row, col } = pins[index]!.pin;
    const step = STEPS[event.key];
    let next = index;
    if (step) {
      // Stops at the edge instead of wrapping round: with gridSize 5, ArrowDown on row 4 gives
      // min(4, 5) = 4, so the same pin is chosen again.
      const keep = (place: number) => Math.min(gridSize - 1, Math.max(0, place));
      const [toRow, toCol] = [keep(row + step[0]), keep(col + step[1])];
      // Searches by row and column, so arrows work in whatever order the pins come; the result is
      // -1 when no pin has that place.
      next = pins.findIndex(({ pin }) => pin.row === toRow && pin.col === toCol);
    } else if (event.key === 'Home') next = Math.floor(pins.length / 2);
    else if (event.key !== 'Enter' && event.key !== ' ') return;
    // Comes before the check for a missing pin, so that arrows and Space don't scroll the page
    // even where there is nothing to move to.
    event.preventDefault();
    if (next < 0) return;
    onSelect(next);
    // Focus is moved by hand, since a changed tabIndex alone doesn't move it. The target may still
    // have tabIndex -1 at this moment, which code can focus all the same.
    event.currentTarget.ownerSVGElement?.querySelector<SVGGElement>(`[data-pin="${next}"]`)?.focus();
  }

  return (
    // Not an image: screen readers would then pass over the pins.
    <svg
      className={styles.radar}
      viewBox="0 0 420 420"
      role="group"
      aria-label={`Offline ${gridSize}x${gridSize} coordinate radar map showing ${nullText(props.top3HitCount)} of ${props.totalPins} pins in Top 3`}
      data-offline-ok=""
      onPointerLeave={() => onHover(() => null)}
    >
      <defs>
        <clipPath id={`${id}-around`}>
          <circle cx={CENTRE} cy={CENTRE} r={190} />
        </clipPath>
        <pattern
          id={`${id}-absent`}
          width="6"
          height="6"
          patternUnits="userSpaceOnUse"
          patternTransform="rotate(-45)"
        >
          <rect className={styles.tile} width="6" height="6" />
          <path className={styles.stripe} d="M0 1H6" />
        </pattern>
      </defs>
      {/* biome-ignore lint/a11y/noAriaHiddenOnFocusable: nothing in it takes the focus. */}
      <g aria-hidden="true">
        <g clipPath={`url(#${id}-around)`}>
          {suburbs.map(({ locality, outline }) => (
            <polygon
              key={locality.code}
              className={styles.suburb}
              data-active={locality.code === activeCode || undefined}
              points={outline}
            />
          ))}
          {suburbs.map(
            ({ locality, name, isNamed, x, y }) =>
              isNamed && (
                <text key={locality.code} className={styles.suburbName} x={x} y={y}>
                  {name}
                </text>
              ),
          )}
        </g>
        <g className={styles.rings}>
          <circle cx={CENTRE} cy={CENTRE} r={FRAME} />
          {distanceRings(radiusKm, pins).map(({ radius, isOuter, name, spot }) => (
            <g key={radius}>
              <circle cx={CENTRE} cy={CENTRE} r={radius} strokeDasharray={isOuter ? undefined : '3 3'} />
              <text {...spot}>{name}</text>
            </g>
          ))}
          <path className={styles.axes} d="M210 32V388M32 210H388" />
        </g>
        <g className={styles.compass}>
          <text x="210" y="18">
            N
          </text>
          <text x="210" y="412">
            S
          </text>
          <text x="408" y="213">
            E
          </text>
          <text x="14" y="213">
            W
          </text>
        </g>
      </g>
      {pins.map(({ pin, x, y }, index) => {
        const { label, tone } = pinVisual(pin.rankPos);
        // Seven pins in a row lie closer together, on the even square about 45 units apart instead
        // of 67, so their discs are smaller.
        const radius = gridSize === 5 ? 15 : 12;
        const isSelected = index === selected;
        // Rows and columns count from 0 but are shown from 1: a pin at row 0, col 2 with an empty
        // label becomes "Pin (1,3)".
        const name = pin.label || `Pin (${pin.row + 1},${pin.col + 1})`;
        return (
          <g
            key={`${pin.row} ${pin.col}`}
            className={styles.pin}
            data-pin={index}
            data-tone={tone}
            data-tip={`${name} · ${pin.rankPos === null ? 'Not in Top 20' : `Rank #${pin.rankPos}`}`}
            role="button"
            aria-pressed={isSelected}
            aria-label={`Grid pin row ${pin.row + 1} col ${pin.col + 1}: ${pin.rankPos === null ? 'Not in Top 20' : `rank #${pin.rankPos}`}`}
            tabIndex={isSelected ? 0 : -1}
            onClick={() => onSelect(index)}
            onKeyDown={(event) => press(event, index)}
            onPointerEnter={() => onHover(() => index)}
            onPointerLeave={() => onHover((before) => (before === index ? null : before))}
          >
            {isSelected && <circle className={styles.halo} cx={x} cy={y} r={radius + 3.5} />}
            <circle
              className={styles.disc}
              cx={x}
              cy={y}
              r={radius}
              fill={pin.rankPos === null ? `url(#${id}-absent)` : undefined}
            />
            <text x={x} y={y + 3.5} fontSize={gridSize === 5 ? 11 : 10}>
              {label}
            </text>
          </g>
        );
      })}
    </svg>
  );
}
