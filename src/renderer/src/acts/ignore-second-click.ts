import type { MouseEvent } from 'react';

/**
 * For a list whose rows move up when one goes, as `onClickCapture`: the second press of a double click is meant for the
 * same row, but would land on the next.
 */
export function ignoreSecondClick(event: MouseEvent): void {
  if (event.detail < 2 || !(event.target instanceof Element) || !event.target.closest('button')) return;
  event.preventDefault();
  event.stopPropagation();
}
