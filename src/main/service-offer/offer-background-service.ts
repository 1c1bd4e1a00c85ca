import { readOfferAnswer, writeOfferAnswer } from '#engine/daemon/login-service/offer-answer.ts';
import type { ServiceStatusReport } from '#engine/daemon/login-service/service-manager.ts';

export interface OfferOptions {
  /** Remembers the one answer, which the window gives and takes back too. */
  prefsFile: string;
  query: () => Promise<ServiceStatusReport>;
  /** Answers false where the window closes before anybody looks at it. */
  whenWindowReady: () => Promise<boolean>;
  /** Whether the owner wants it. `again` asks one who wanted it before. */
  ask: (again: boolean) => Promise<boolean>;
  enable: () => Promise<{ ok: boolean; error?: string | null }>;
  /** Whether the setup guide opens by itself, which asks in its own time. */
  deferToSetup: () => Promise<boolean>;
}

export interface OfferOutcome {
  outcome:
    | 'already-asked'
    | 'deferred-to-setup'
    | 'systemd-unavailable'
    | 'not-installed'
    | 'already-enabled'
    | 'window-closed'
    | 'declined'
    | 'enabled'
    | 'enable-failed';
  /** The owner had wanted it before. */
  again?: true;
  error?: string;
}

/** Asks, once for good, whether the service should start at login. An owner whose login service vanished is asked anew. */
export async function maybeOfferBackgroundService(options: OfferOptions): Promise<OfferOutcome> {
  const { prefsFile, whenWindowReady, ask, enable } = options;
  const saved = readOfferAnswer(prefsFile);
  if (saved === 'declined') return { outcome: 'already-asked' };
  const wasAccepted = saved === 'accepted';
  const again = wasAccepted && { again: true as const };
  const deferToSetup = async () => !wasAccepted && (await options.deferToSetup().catch(() => false));
  const query = () => options.query().catch(() => null);

  if (await deferToSetup()) return { outcome: 'deferred-to-setup' };
  const reason = reasonNotToAsk(await query());
  if (reason) return { outcome: wasAccepted ? 'already-asked' : reason };
  if (!(await whenWindowReady())) return { outcome: 'window-closed', ...again };

  // The wait can be long, and the window asks too.
  if (readOfferAnswer(prefsFile) !== saved) return { outcome: 'already-asked' };
  if (await deferToSetup()) return { outcome: 'deferred-to-setup' };
  if (wasAccepted && (await query())?.enabled !== false) return { outcome: 'already-asked' };

  const isAccepted = await ask(wasAccepted);
  // First the answer: whatever becomes of the service, nobody is asked twice.
  writeOfferAnswer(prefsFile, isAccepted ? 'accepted' : 'declined');
  if (!isAccepted) return { outcome: 'declined', ...again };
  const { ok, error } = await enable();
  return ok
    ? { outcome: 'enabled', ...again }
    : { outcome: 'enable-failed', ...again, error: error || 'Unknown error.' };
}

function reasonNotToAsk(status: ServiceStatusReport | null): OfferOutcome['outcome'] | null {
  if (!status?.available) return 'systemd-unavailable';
  if (!status.installed && !status.installable) return 'not-installed';
  return status.enabled ? 'already-enabled' : null;
}
