import { useState } from 'react';
import { NoticeBoard } from '../../acts/notice-board.tsx';
import { inWords } from '../../bridge/in-words.ts';
import { useCall } from '../../bridge/use-call.ts';
import { useSectionFocus } from '../keyboard/use-section-focus.ts';
import { Button } from '../pieces/button.tsx';
import { NoticeBanners } from '../pieces/notice-banners.tsx';
import { Section } from '../pieces/section.tsx';
import { ExportSite } from './export-site.tsx';
import { RemoveSite } from './remove-site.tsx';
import styles from './remove-site-card.module.css';

interface RemoveSiteCardProps {
  siteUid: string;
  /** From now on the site is hidden from every list. */
  onStart?: () => void;
  /** With what became of the site, in a few sentences. */
  onRemoved: (summary: string) => void;
}

/** Saves all that is held of a site to a file, and removes it for good. */
export function RemoveSiteCard(props: RemoveSiteCardProps) {
  return (
    // What was typed and told of one site is over with it.
    <NoticeBoard key={props.siteUid}>
      <Card {...props} />
    </NoticeBoard>
  );
}

function Card({ siteUid, onStart, onRemoved }: RemoveSiteCardProps) {
  const sectionFocus = useSectionFocus();
  const [isOpen, setOpen] = useState(false);
  const [hasExported, setExported] = useState(false);
  const plan = useCall('sites.purgePlan', { siteUid }, { enabled: isOpen });

  function check() {
    if (isOpen) plan.reload();
    else setOpen(true);
  }
  // The removal goes on when the service was cut short, and can be started in another window too.
  if (plan.error?.code === 'not_found') {
    return (
      <Section level={3} title="Export or remove this site" {...sectionFocus}>
        <p className="prose">This site has been removed.</p>
      </Section>
    );
  }
  const unread = plan.error && (inWords(plan.error) || 'Could not check what removing the site involves.');
  return (
    <Section level={3} title="Export or remove this site" {...sectionFocus}>
      <div className={styles.card}>
        <p className="prose">
          Removing a site deletes everything the app holds about it, for good: its history, findings, reports,
          evidence files and settings. Export it first if you or the client may want the data.
        </p>
        <div className={styles.messages}>
          <NoticeBanners unread={unread} />
        </div>
        {plan.data ? (
          <>
            <ExportSite plan={plan.data} onExported={() => setExported(true)} />
            <RemoveSite
              plan={plan.data}
              isChecking={plan.loading}
              hasExported={hasExported}
              onCheck={check}
              onStart={onStart}
              onRemoved={onRemoved}
            />
          </>
        ) : (
          <Button disabled={isOpen && plan.loading && 'It is being checked.'} onClick={check}>
            {isOpen && plan.loading ? 'Checking…' : 'Export or remove…'}
          </Button>
        )}
      </div>
    </Section>
  );
}
