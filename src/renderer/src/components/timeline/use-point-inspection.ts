import { type KeyboardEvent, useCallback, useRef, useState } from 'react';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import type { ShownSeries } from './chart-series.ts';
import { describePoint } from './describe-point.ts';

/** The point under the pointer or the keyboard, and the pinned one that others are compared with. */
export interface PointInspection {
  /** Shown in the card: the one that is looked at, or else the pinned one */
  inspected: TimelinePoint | null;
  /** The pinned one, as long as the chart has it */
  pinned: TimelinePoint | null;
  /** The pinned one while another is looked at */
  comparing: TimelinePoint | null;
  /** What screen readers are told */
  announcement: string;
  hover(index: number | null): void;
  togglePin(index: number): void;
  unpin(): void;
  /** Forgets all of it, for another window of days. */
  clear(): void;
  onKeyDown(event: KeyboardEvent): void;
}

export function usePointInspection(points: readonly TimelinePoint[], series: ShownSeries): PointInspection {
  const [hovered, setHovered] = useState<number | null>(null);
  const [referenceDate, setReferenceDate] = useState<string | null>(null);
  const [announcement, setAnnouncement] = useState('');

  const referenceIndex = referenceDate === null ? -1 : points.findIndex(({ end }) => end === referenceDate);
  const pinned = points[referenceIndex] ?? null;
  const hoveredPoint = hovered === null ? null : (points[hovered] ?? null);
  const inspected = hoveredPoint ?? pinned;

  function togglePin(index: number) {
    const point = points[index];
    if (!point) return;
    const isPinned = index === referenceIndex;
    setReferenceDate(isPinned ? null : point.end);
    setHovered(index);
    setAnnouncement(
      isPinned
        ? 'Reference cleared.'
        : `Pinned ${describePoint(point, series)} Move to another point to compare.`,
    );
  }

  function onKeyDown(event: KeyboardEvent) {
    if (points.length === 0 || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const last = points.length - 1;
    const from = hoveredPoint ? hovered : pinned ? referenceIndex : null;
    if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault();
      togglePin(from ?? last);
      return;
    }
    const next = {
      ArrowRight: Math.min(last, from === null ? last : from + 1),
      ArrowLeft: from === null ? last : Math.max(0, from - 1),
      Home: 0,
      End: last,
      Escape: null,
    }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    if (next === null) setReferenceDate(null);
    setHovered(next);
    const prior = next === referenceIndex ? undefined : (pinned ?? undefined);
    setAnnouncement(next === null ? '' : describePoint(points[next]!, series, prior));
  }

  // The bands under the pointer are many and never change with what is pointed at.
  const latestToggle = useRef(togglePin);
  latestToggle.current = togglePin;

  return {
    inspected,
    pinned,
    comparing: inspected === pinned ? null : pinned,
    announcement,
    hover: setHovered,
    togglePin: useCallback((index) => latestToggle.current(index), []),
    unpin() {
      setReferenceDate(null);
      setHovered(null);
      setAnnouncement('Reference cleared.');
    },
    clear() {
      setReferenceDate(null);
      setHovered(null);
      setAnnouncement('');
    },
    onKeyDown,
  };
}
