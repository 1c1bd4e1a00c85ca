import { useEffect, useEffectEvent, useState } from 'react';
import type { ConnectionState } from '#bridge/records/app-status.ts';
import { invoke } from '../../bridge/invoke.ts';

/** Quick at first, then every half minute. */
const RETRY_STEPS_MS = [2_000, 5_000, 10_000, 30_000];

/** Tries to reach the service, again and again until it is back. Asking for its status also starts it. */
export function useReconnecting(phase: ConnectionState, onTried?: () => void) {
  const [tries, setTries] = useState(0);
  const [nextTryAt, setNextTryAt] = useState<number | null>(null);
  /** A slow one may still be waiting when the next one starts. */
  const [waiting, setWaiting] = useState(0);

  async function retry() {
    setWaiting((count) => count + 1);
    // A failure has told the window what it means.
    await invoke('app.status').catch(() => {});
    setWaiting((count) => count - 1);
    onTried?.();
  }

  const tryByItself = useEffectEvent(() => {
    setTries(tries + 1);
    void retry();
  });
  useEffect(() => {
    if (phase === 'restoring') return setNextTryAt(null);
    const delay = RETRY_STEPS_MS[Math.min(tries, RETRY_STEPS_MS.length - 1)]!;
    setNextTryAt(Date.now() + delay);
    const timer = setTimeout(() => tryByItself(), delay);
    return () => clearTimeout(timer);
  }, [phase, tries]);

  return { isTrying: waiting > 0, nextTryAt, retry };
}
