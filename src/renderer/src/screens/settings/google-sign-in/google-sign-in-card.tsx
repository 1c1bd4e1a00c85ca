/*
 * Shows the state of the Google sign-in and offers what fits it: the connected account, the way to
 * sign in, or both, with a test of the setup below. The settings decide what is drawn, and their
 * googleAccess picks the badge and the banners. The sign-in attempt is held in the card and not in
 * the view that shows it, because the test panel needs it too. Notices appear at the top of the
 * card.
 */
import { useEffect, useRef } from 'react';
import { NoticeBoard } from '../../../acts/notice-board.tsx';
import { useNotices } from '../../../acts/notices.ts';
import { useKeptFocus } from '../../../components/keyboard/use-kept-focus.ts';
import { Answer } from '../../../components/pieces/answer.tsx';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { NoticesInView } from '../notices-in-view.tsx';
import { useAppSettings } from '../use-app-settings.ts';
import { ConnectedAccount } from './connected-account.tsx';
import { GOOGLE_ACCESS, isSignedIn } from './google-access.ts';
import { GoogleCheckPanel } from './google-check-panel.tsx';
import styles from './google-sign-in.module.css';
import { SignInView } from './sign-in-view.tsx';
import { useSignInAttempt } from './use-sign-in-attempt.ts';

/** Connects the workspace to Google. It can stand in any screen, and says by itself how things went. */
export function GoogleSignInCard() {
  // Card is a component of its own so that its call to useNotices is made below this board and not
  // outside it.
  return (
    <NoticeBoard>
      <Card />
    </NoticeBoard>
  );
}

function Card() {
  const settings = useAppSettings();
  const attempt = useSignInAttempt();
  const access = settings.data?.googleAccess;
  const notices = useNotices();
  // Runs when the access changes, not on each render, so a notice told after the expiry isn't
  // cleared by the next rendering.
  useEffect(() => {
    // What was said of the sign-in before it ended is no longer so.
    if (access === 'expired') notices.clear('notice');
  }, [access, notices]);
  // There is no access until the settings have been read, and the badge says “Checking” for that
  // time.
  const badge = access ? GOOGLE_ACCESS[access] : ({ tone: 'neutral', label: 'Checking' } as const);
  const card = useRef<HTMLElement>(null);
  // Names the heading as the place for focus to go. A heading can't take focus by itself; a
  // tabindex of -1 lets code focus it without adding a stop for the Tab key.
  const keptFocus = useKeptFocus(() => {
    const heading = card.current?.querySelector('h3');
    heading?.setAttribute('tabindex', '-1');
    return heading;
  });
  // ConnectedAccount and SignInView don't exclude each other: a connected service account gets
  // both, because isSignedIn is false for it and a person may still sign in. A connected person
  // gets the first alone. The test is disabled while an attempt is pending, as its result could be
  // out of date once the attempt ends.
  return (
    <Section
      ref={card}
      level={3}
      title="Google sign-in"
      aria-label="Google sign-in"
      note={<StatusBadge {...badge} />}
      {...keptFocus}
    >
      <div className={styles.card}>
        <NoticesInView />
        <Answer query={settings} unread="The Google sign-in could not be read">
          {(settings) => (
            <>
              {access === 'expired' && <Banner tone="fail">Google access has expired, sign in again.</Banner>}
              {access?.startsWith('keyring') && settings.googleNextStep && (
                <Banner tone="warn">{settings.googleNextStep}</Banner>
              )}
              {access === 'connected' && (
                // Another account has other properties.
                <ConnectedAccount key={settings.googleAccountEmail} settings={settings} />
              )}
              {!isSignedIn(settings) && <SignInView settings={settings} attempt={attempt} />}
            </>
          )}
        </Answer>
        <GoogleCheckPanel
          // What was found of one account or client says nothing of another.
          key={`${settings.data?.googleAccountEmail} ${settings.data?.googleClientId}`}
          disabled={attempt.pending !== null}
        />
      </div>
    </Section>
  );
}
