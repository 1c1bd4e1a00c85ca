import type { InboxView } from '#shared/inbox/inbox-vocabulary.ts';
import { FIRST, type Selection } from './entries/selection.ts';
import { type EntryFilters, NO_FILTERS } from './entries/shown-entries.ts';
import { type ReviewPosition, START_OF_REVIEW } from './review/review-position.ts';

/** What can be opened within an entry, in one entry at a time. */
export type EntryPart = 'meaning' | 'pages' | 'answer' | 'snooze';

export interface OpenedPart {
  part: EntryPart;
  key: string;
}

/** Where the owner is in the Inbox. After a visit elsewhere it comes back like this, but with all entries closed. */
export interface InboxPosition extends EntryFilters {
  view: InboxView;
  selected: Selection;
  /** In the order of opening */
  opened: readonly OpenedPart[];
  review: ReviewPosition;
}

export const START: InboxPosition = {
  ...NO_FILTERS,
  view: 'open',
  selected: FIRST,
  opened: [],
  review: START_OF_REVIEW,
};

export function comeBack(left: InboxPosition): InboxPosition {
  return { ...left, selected: { ...left.selected, index: 0 }, opened: [] };
}

/** At the first open entry of all, with or without the opportunity review. */
export function atStart({ review }: InboxPosition, isReviewOpen: boolean): InboxPosition {
  return { ...START, review: { ...review, open: isReviewOpen } };
}

export function toggle(opened: readonly OpenedPart[], part: EntryPart, key: string): readonly OpenedPart[] {
  const others = opened.filter((other) => other.part !== part);
  const wasOpen = opened.some((other) => other.part === part && other.key === key);
  return wasOpen ? others : [...others, { part, key }];
}
