import type { AlertKind } from '#shared/alert-kinds.ts';
import type { DesktopTest, NotifierState } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import type { DigestSummary } from '#shared/daemon-registry/outputs/alerts.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';

export interface DesktopNotification {
  title: string;
  body: string;
}

/** What an alert says outside the window. */
export function alertNotification(kind: AlertKind, siteName: string, summary: string): DesktopNotification {
  return { title: `${INBOX_KINDS[kind].label}: ${siteName}`, body: summary };
}

export function digestNotification({ headline }: DigestSummary): DesktopNotification {
  return { title: 'Morning digest', body: headline };
}

/** The same text for what reads it as markup, as Linux desktops and Slack do. */
export function asMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

/** What the operating system said of a notification, and no more than that. */
export type ShownNotification = Pick<DesktopTest, 'outcome' | 'reason' | 'allowed' | 'shownAs'>;

/** Shows notifications on the owner's desktop, whether the application's window is open or not. */
export interface Notifier {
  /** Whether notifications can be shown here, as far as the system tells. */
  state(): Promise<NotifierState>;
  /** Calls `onClick` when the owner clicks the notification, where the system tells of that. */
  show(notification: DesktopNotification, onClick: () => void): Promise<ShownNotification>;
  /** Ends the wait for clicks on what is still shown. */
  stop(): void;
}

/** The longest that the system's program may take to show one. */
export const SHOW_WITHIN_MS = 15_000;

export function notSupported(reason: string): ShownNotification {
  return { outcome: 'not_supported', reason, allowed: null, shownAs: null };
}

export function notShown(reason: string): ShownNotification {
  return { outcome: 'failed', reason, allowed: null, shownAs: null };
}
