/*
 * Stacks the messages above the list: the offer to undo, a notice, and either a failure or the
 * reason why the list could not be read. Notices and failures come from a shared store and are
 * closed there by name, while the undo offer belongs to the caller and is withdrawn through its
 * callback.
 */
import { X } from 'lucide-react';
import { ignoreSecondClick } from '../../acts/ignore-second-click.ts';
import { useNotices, useShownNotices } from '../../acts/notices.ts';
import { Banner } from '../../components/pieces/banner.tsx';
import { Button, IconButton } from '../../components/pieces/button.tsx';
import { UnreadBanner } from '../../components/pieces/unread-banner.tsx';
import { type AfterDecision, type Undo, useDecisions } from './actions/use-decisions.ts';
import styles from './inbox-screen.module.css';

interface InboxMessagesProps {
  /**
   * Null when there is nothing to take back.
   */
  undo: Undo | null;
  after: AfterDecision;
  /** Why the list could not be read. */
  readError?: string | undefined;
  onRetry: () => void;
}

/** How the last actions went. The last decision can be taken back here, for as long as it stands. */
export function InboxMessages({ undo, after, readError, onRetry }: InboxMessagesProps) {
  const notices = useNotices();
  const { notice, failure } = useShownNotices();
  // With nothing to say, not even the empty wrapper is left in the layout.
  if (!undo && !notice && !failure && !readError) return null;
  // The click handler sits in the capture phase, so it gets a click before the buttons in the
  // banners do. A failure hides the read error; once it is closed, a read error that still stands
  // comes into view.
  return (
    <div className={styles.messages} onClickCapture={ignoreSecondClick}>
      {undo && <UndoBanner undo={undo} after={after} />}
      {notice && (
        <Banner
          tone={notice.tone ?? 'pass'}
          actions={
            <Button size="small" look="quiet" data-offline-ok="" onClick={() => notices.clear('notice')}>
              Close
            </Button>
          }
        >
          {notice.text}
        </Banner>
      )}
      {failure ? (
        <Banner
          tone="fail"
          actions={
            <Button size="small" look="quiet" data-offline-ok="" onClick={() => notices.clear('failure')}>
              Close
            </Button>
          }
        >
          {failure}
        </Banner>
      ) : (
        readError && (
          <UnreadBanner retry="Retry" onRetry={onRetry}>
            {readError}
          </UnreadBanner>
        )
      )}
    </div>
  );
}

/**
 * A component of its own because its hook needs the key of the decided entry, and there is one
 * only while an undo is offered. Closing the banner withdraws the offer and leaves the decision as
 * it is.
 */
function UndoBanner({ undo, after }: { undo: Undo; after: AfterDecision }) {
  const { restore, isBusy } = useDecisions(undo.key, after);
  return (
    <Banner
      tone="pass"
      actions={
        <>
          <Button size="small" disabled={isBusy && 'This is being saved.'} onClick={() => restore()}>
            Undo
          </Button>
          <IconButton
            icon={X}
            size="small"
            label="Close this message"
            data-offline-ok=""
            onClick={() => after.offerUndo(null)}
          />
        </>
      }
    >
      {undo.text}
    </Banner>
  );
}
