/*
 * Lists alerts from a digest under one title, and draws nothing for an empty list. Where the
 * context offers a way to open places, each subject is a link to its alert's target; elsewhere it
 * is plain text.
 */
import type { DigestItem } from '#shared/daemon-registry/outputs/alerts.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { LinkButton } from '../../../components/pieces/button.tsx';
import { useOpenTarget } from '../../../navigation/open-target.ts';
import styles from './digest-panel.module.css';

interface AlertSectionProps {
  title: string;
  items: readonly DigestItem[];
}

/** What became of some alerts since the last digest */
export function AlertSection({ title, items }: AlertSectionProps) {
  // Read before the early return, since React needs the same hooks in each drawing, also when the
  // list becomes empty.
  const openTarget = useOpenTarget();
  if (items.length === 0) return null;
  return (
    <div className={styles.alerts}>
      <h3 className="strong">{title}</h3>
      <ul aria-label={title}>
        {items.map(({ key, siteName, kind, summary, target }) => {
          // The kind has to be a key of INBOX_KINDS, or reading its label throws. Only the site's
          // name may be missing.
          const subject = `${siteName ?? 'Unknown site'} · ${INBOX_KINDS[kind].label}`;
          return (
            <li key={key}>
              {openTarget ? (
                <LinkButton onClick={() => openTarget(target)}>{subject}</LinkButton>
              ) : (
                <span className="strong">{subject}</span>
              )}
              <span className="muted">{summary}</span>
            </li>
          );
        })}
      </ul>
    </div>
  );
}
