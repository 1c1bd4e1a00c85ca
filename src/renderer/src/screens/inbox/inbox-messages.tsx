import { X } from 'lucide-react';
import { Banner } from '../../components/pieces/banner.tsx';
import { Button, IconButton } from '../../components/pieces/button.tsx';
import { UnreadBanner } from '../../components/pieces/unread-banner.tsx';
import type { InboxActions, InboxMessages as Messages } from './actions/use-inbox-actions.ts';
import styles from './inbox-screen.module.css';

interface InboxMessagesProps {
  messages: Messages;
  actions: InboxActions;
  pending: ReadonlySet<string>;
  /** Why the list could not be read. */
  readError?: string | undefined;
  onRetry: () => void;
}

/** How the last actions went. The last decision can be taken back here, for as long as it stands. */
export function InboxMessages({ messages, actions, pending, readError, onRetry }: InboxMessagesProps) {
  const { undo, notice, error } = messages;
  if (!undo && !notice && !error && !readError) return null;
  return (
    <div className={styles.messages}>
      {undo && (
        <Banner
          tone="pass"
          actions={
            <>
              <Button
                size="small"
                disabled={pending.has(undo.key) && 'This is being saved.'}
                onClick={() => actions.restore(undo.key)}
              >
                Undo
              </Button>
              <IconButton
                icon={X}
                size="small"
                label="Close this message"
                data-offline-ok=""
                onClick={() => actions.say({ undo: null })}
              />
            </>
          }
        >
          {undo.text}
        </Banner>
      )}
      {notice && (
        <Banner
          tone={notice.tone}
          actions={
            <Button
              size="small"
              look="quiet"
              data-offline-ok=""
              onClick={() => actions.say({ notice: null })}
            >
              Close
            </Button>
          }
        >
          {notice.text}
        </Banner>
      )}
      {error ? (
        <Banner
          tone="fail"
          actions={
            <Button size="small" look="quiet" data-offline-ok="" onClick={() => actions.say({ error: null })}>
              Close
            </Button>
          }
        >
          {error}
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
