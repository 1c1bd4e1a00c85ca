/*
 * Shows a note while the searches of a site can't be fully classified, with a button to the
 * setting that lacks terms. The missing terms decide both the label of the button and the field
 * that gets the focus.
 */
import type { SiteTimeline } from '#bridge/records/site-timeline.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import styles from './segment-classification-note.module.css';

interface SegmentClassificationNoteProps {
  siteUid: string;
  classification: SiteTimeline['segmentClassification'];
}

/** Which terms a site lacks to sort its searches by, and the way to set them. */
export function SegmentClassificationNote({ siteUid, classification }: SegmentClassificationNoteProps) {
  const openTarget = useOpenTarget();
  const { state, missingTerms, note } = classification;
  // A state other than classified still shows nothing if no note came with it.
  if (state === 'classified' || !note) return null;
  const lacksAreas = missingTerms.includes('service_areas');
  const lacksBoth = lacksAreas && missingTerms.includes('brand');
  // Only one field can have the focus. When both are missing the label names both, but the button
  // leads to the service areas first.
  const field = lacksAreas ? 'service_area_terms' : 'brand_exclude_regex';
  return (
    <p role="note" className={styles.note}>
      {note}{' '}
      {openTarget && (
        <LinkButton
          arrow
          onClick={() =>
            openTarget({ view: 'settings', group: 'profile', siteUid, focus: inboxFocus.setting(field) })
          }
        >
          {lacksBoth
            ? 'Set brand and service-area terms'
            : lacksAreas
              ? 'Set service areas'
              : 'Set brand terms'}
        </LinkButton>
      )}
    </p>
  );
}
