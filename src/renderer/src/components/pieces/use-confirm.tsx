import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { ConfirmDialog, type ConfirmRequest } from './confirm-dialog.tsx';

interface Pending {
  /** Every question starts afresh, with nothing typed. */
  number: number;
  request: ConfirmRequest;
  answer(confirmed: boolean): void;
}

export type Confirm = (request: ConfirmRequest) => Promise<boolean>;

/**
 * Asks before something is deleted, overwritten, revoked or published:
 * `if (await confirm({ … })) remove()`. The host places `dialog` once, anywhere in its output.
 */
export function useConfirm(): { confirm: Confirm; dialog: ReactNode } {
  const [shown, setShown] = useState<Pending | null>(null);
  const pending = useRef<Pending | null>(null);

  const confirm = useCallback<Confirm>((request) => {
    const number = (pending.current?.number ?? 0) + 1;
    pending.current?.answer(false);
    return new Promise((settle) => {
      const answer = (confirmed: boolean) => {
        pending.current = null;
        setShown(null);
        settle(confirmed);
      };
      pending.current = { number, request, answer };
      setShown(pending.current);
    });
  }, []);
  // Whoever waits for an answer must not wait for a screen that has gone.
  useEffect(() => () => pending.current?.answer(false), []);

  const dialog = shown && <ConfirmDialog key={shown.number} request={shown.request} onClose={shown.answer} />;
  return { confirm, dialog };
}
