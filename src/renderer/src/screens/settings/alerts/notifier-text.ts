/*
 * Maps each state the notifier can report to a tone, a short label and a sentence of detail. The
 * table is a `Record` over `NotifierState`, so a state added there fails the type check until it
 * has words here.
 */
import type { NotifierState } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import type { StatusTone } from '../../../components/pieces/status-badge.tsx';

interface NotifierWords {
  /**
   * `warn` marks a known cause that keeps notifications from showing; `neutral` marks states that
   * are unsettled or not supported.
   */
  tone: StatusTone;
  /**
   * Not unique: two states share 'Cannot show', so only `detail` tells them apart.
   */
  label: string;
  detail: string;
}

/** Whether this computer can show notifications, in words. */
export const NOTIFIER_TEXT: Readonly<Record<NotifierState, NotifierWords>> = {
  available: {
    tone: 'pass',
    label: 'Available',
    detail: 'Notifications show from the daemon, even with this window closed.',
  },
  unconfirmed: {
    tone: 'neutral',
    label: 'Not confirmed',
    detail:
      'The system has not said yet whether notifications are allowed. Windows says so once one notification has been shown; alerts still try. Send a test notification to check.',
  },
  no_session_bus: {
    tone: 'warn',
    label: 'Cannot show',
    detail:
      'There is no desktop session bus, so notifications cannot show. The Inbox and the digest still work.',
  },
  no_notification_service: {
    tone: 'warn',
    label: 'Cannot show',
    detail: 'No notification service is running for this user. The Inbox and the digest still work.',
  },
  turned_off: {
    tone: 'warn',
    label: 'Turned off',
    detail:
      'Notifications are turned off in the system settings, so they cannot show. The Inbox and the digest still work.',
  },
  unsupported: {
    tone: 'neutral',
    label: 'Not supported',
    detail:
      'Desktop notifications are not supported on this system yet. The Inbox, the digest and the webhook still work.',
  },
  unknown: {
    tone: 'neutral',
    label: 'Unknown',
    detail: 'Could not tell whether notifications can show here.',
  },
};
