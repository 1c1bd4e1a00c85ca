const GAP = 6;
const EDGE = 12;

/** Puts a fixed float under its anchor, within the window; `room` is the least height it gets. */
export function placeUnder(anchor: HTMLElement | null, float: HTMLElement | null, room: number): void {
  if (!anchor || !float) return;
  const { left, bottom } = anchor.getBoundingClientRect();
  const top = Math.max(EDGE, Math.min(bottom + GAP, window.innerHeight - room));
  float.style.top = `${top}px`;
  float.style.left = `${Math.max(EDGE, Math.min(left, window.innerWidth - float.offsetWidth - 20))}px`;
  float.style.maxHeight = `${window.innerHeight - top - EDGE}px`;
}
