import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { TimelineAnnotation } from '#shared/daemon-registry/timeline-annotations.ts';

export interface NoteDraft {
  /** Null for a new note */
  id: number | null;
  /** Empty for today */
  date: string;
  text: string;
  isOnEverySite: boolean;
  clientVisible: boolean;
}

export const NEW_NOTE: NoteDraft = {
  id: null,
  date: '',
  text: '',
  isOnEverySite: false,
  clientVisible: false,
};

export function draftOf({ id, date, text, siteUid, clientVisible }: TimelineAnnotation): NoteDraft {
  return { id, date, text, isOnEverySite: siteUid === null, clientVisible };
}

/** What the service is told. It dates a new note without a day today, and leaves the day of a saved one. */
export function savedDraft(
  { id, date, text, isOnEverySite, clientVisible }: NoteDraft,
  siteUid: string,
): BridgeInput<'annotations.save'> {
  return {
    ...(id !== null && { id }),
    siteUid: isOnEverySite ? null : siteUid,
    ...(date && { date }),
    text: text.trim(),
    clientVisible,
  };
}
