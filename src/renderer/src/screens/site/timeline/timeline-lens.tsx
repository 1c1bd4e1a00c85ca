import type { LensProps } from '../lenses.ts';
import styles from './timeline-lens.module.css';
import { TIMELINE_SECTIONS } from './timeline-sections.ts';

/** What explains the site's chart, each part for itself: one that can't be read leaves the others as they are. */
export function TimelineLens({ siteUid }: LensProps) {
  return (
    <div className={styles.sections}>
      {TIMELINE_SECTIONS.map(({ title, Content }) => (
        <div key={title} data-section={title}>
          <Content siteUid={siteUid} />
        </div>
      ))}
    </div>
  );
}
