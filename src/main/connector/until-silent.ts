import { setTimeout as wait } from 'node:timers/promises';
import type { DaemonClient } from '#engine/socket/daemon-client.ts';

/** Two, so that a computer that wakes up between a question and its answer isn't taken for a service that hangs. */
const MOST_UNANSWERED = 2;

/**
 * Asks a connected service every so often whether it is there. Answers true once it stays silent, and false once the
 * connection has ended.
 */
export async function untilSilent(client: DaemonClient, pulseMs: number): Promise<boolean> {
  let unanswered = 0;
  while (client.connected) {
    if (await client.isReachable(pulseMs)) {
      unanswered = 0;
      await wait(pulseMs, undefined, { ref: false });
    } else if (client.connected) {
      unanswered += 1;
      if (unanswered === MOST_UNANSWERED) return true;
    }
  }
  return false;
}
