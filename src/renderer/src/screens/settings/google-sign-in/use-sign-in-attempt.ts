import { useEffect, useEffectEvent, useState } from 'react';
import type { GoogleSignInStatus } from '#bridge/calls/google-sign-in-calls.ts';
import { describeSignInFailure } from '#shared/google-sign-in-failures.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { GOOGLE_SIGN_IN } from './google-access.ts';

export interface SignInAttempt {
  /** What is waited for; null while there is no attempt. */
  pending: GoogleSignInStatus | null;
  /** Something else is being done to the sign-in. */
  isBusy: boolean;
  begin(includeBusinessProfile: boolean): void;
  cancel(): void;
}

const POLL_MS = 1500;

/** The attempt to sign in that was begun here. It goes on in the browser, whose answer the service takes. */
export function useSignInAttempt(): SignInAttempt {
  const notices = useNotices();
  const [status, setStatus] = useState<GoogleSignInStatus | null>(null);
  const beginning = useAct('Could not start Google sign-in.', { on: GOOGLE_SIGN_IN });
  const cancelling = useAct('Could not cancel the sign-in.');
  const isPending = status?.state === 'pending';

  /** Whoever asked: an attempt that was cancelled may have succeeded just before. */
  function take(status: GoogleSignInStatus) {
    setStatus(status);
    if (status.state !== 'pending') notices.clear('failure');
    if (status.state === 'complete')
      notices.tell(`Signed in to Google as ${status.email ?? 'your account'}.`);
    if (status.state === 'failed') notices.fail(describeSignInFailure(status));
    if (status.state === 'cancelled') notices.tell('Google sign-in cancelled.');
  }
  const takeAnswer = useEffectEvent(take);
  const failToRead = useEffectEvent((error: Error) =>
    notices.fail(inWords(error) || 'Could not read the sign-in status.'),
  );

  useEffect(() => {
    if (!isPending) return;
    let isOver = false;
    const timer = setInterval(() => {
      invoke('settings.googleSignInStatus').then(
        (status) => !isOver && takeAnswer(status),
        (error) => !isOver && failToRead(error),
      );
    }, POLL_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [isPending]);

  return {
    pending: isPending ? status : null,
    isBusy: beginning.isBusy,
    begin(includeBusinessProfile) {
      notices.clear('notice');
      void beginning.run(async () =>
        take(await invoke('settings.googleSignInBegin', { includeBusinessProfile })),
      );
    },
    cancel: () => void cancelling.run(async () => take(await invoke('settings.googleSignInCancel'))),
  };
}
