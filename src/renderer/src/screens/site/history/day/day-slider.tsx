import type { KeyboardEvent, PointerEvent } from 'react';
import styles from './day-slider.module.css';
import type { DayCursor } from './use-day-cursor.ts';

interface DaySliderProps {
  label: string;
  /** What is said of the day */
  valueText: string;
  days: number;
  cursor: DayCursor;
  /** Whether days are points on a line, from its start to its end, or columns beside each other. */
  shape: 'points' | 'columns';
  /** Enter opens the day, where there is more to see of it. */
  onInspect?(): void;
}

/** Lies over a drawing of several days and chooses one, for the pointer, the keyboard and screen readers alike. */
export function DaySlider({ label, valueText, days, cursor, shape, onInspect }: DaySliderProps) {
  function follow({ currentTarget, pointerType, clientX }: PointerEvent) {
    const box = currentTarget.getBoundingClientRect();
    if (pointerType === 'touch' || box.width === 0) return;
    const across = (clientX - box.left) / box.width;
    const day = shape === 'points' ? Math.round(across * (days - 1)) : Math.floor(across * days);
    cursor.preview(Math.min(days - 1, Math.max(0, day)));
  }
  function openWithEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter' || !onInspect) return;
    event.preventDefault();
    onInspect();
  }
  return (
    <input
      type="range"
      className={styles.slider}
      style={{ ['--thumb' as string]: shape === 'points' ? '1px' : `${100 / days}%` }}
      aria-label={label}
      aria-valuetext={valueText}
      data-offline-ok=""
      min={0}
      max={days - 1}
      step={1}
      value={cursor.day}
      onChange={(event) => cursor.select(event.target.valueAsNumber)}
      onKeyDown={openWithEnter}
      onPointerMove={follow}
      onPointerLeave={() => cursor.preview(null)}
      onClick={() => cursor.select(cursor.day)}
    />
  );
}
