import { flushSync } from 'react-dom';
import { useWorkspace } from '../../workspace.ts';

/** A page that the crawl saw change, of which a release is made */
export interface ChangedPage {
  path: string;
  /** When the crawl noticed it; it went live some day before. */
  day: string;
  /** The change stands for all addresses of the page that differ in their parameters. */
  queryOmitted: boolean;
}

/** What the open release form began with */
export type ReleaseDraft = 'manual' | ChangedPage;

export const RELEASE_DATE_FIELD = 'log-release-date';

/** Stands at the name, while that can still be put right. */
export const RELEASE_STAYS =
  'The monthly report lists the release by this name. A release cannot be changed or removed later.';

/** The release that is being logged. There is one at a time, and it outlives a change of lens. */
export function useReleaseDraft() {
  const { kept, keep } = useWorkspace();
  const draft = kept.releaseDraft;
  return {
    draft,
    toggle: () => keep({ releaseDraft: draft ? null : 'manual' }),
    close: () => keep({ releaseDraft: null }),
    /** Leads to the form. One that is open already keeps what was typed. */
    draftFrom(change: ChangedPage) {
      // The form has to be there before it can have the focus.
      if (!draft) flushSync(() => keep({ releaseDraft: change }));
      document.getElementById(RELEASE_DATE_FIELD)?.focus();
    },
  };
}
