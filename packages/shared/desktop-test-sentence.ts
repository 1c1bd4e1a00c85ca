/*
 * Turns the result of a test notification into a tone and a text for the owner.
 * `desktopTestSentence` lets `outcomeOf` word the outcome, then adds a remark when desktop
 * notifications are switched off. Reason codes are looked up in the two tables, and a code they
 * lack still yields a full sentence.
 */
import { PRODUCT_NAME } from './brand.ts';
import type { DesktopTest } from './daemon-registry/outputs/alert-delivery.ts';
import { ownEntry } from './own-entry.ts';

/** Sentences by the reason for "turned_off": what Windows says of notifications. */
const WINDOWS_TURNED_OFF: Readonly<Record<string, string>> = {
  DisabledForApplication: 'turned off for this app',
  DisabledForUser: 'turned off for your account',
  DisabledByGroupPolicy: 'turned off by a policy set on this computer',
  DisabledByManifest: 'turned off for this app',
};

/** Sentences by the reason for "not_supported". */
const NOT_SUPPORTED: Readonly<Record<string, string>> = {
  no_session_bus: 'there is no desktop session bus here',
  no_notification_service: 'no notification service is running for this user',
  other_user: 'the notification service belongs to another user',
  unsupported: 'desktop notifications are not supported on this system yet',
  no_powershell: 'Windows PowerShell was not found',
  no_osascript: 'osascript was not found',
  closed: 'the background service is stopping',
};

const FALLBACK = 'Windows PowerShell';

export interface DesktopTestSentence {
  tone: 'pass' | 'warn' | 'fail';
  text: string;
}

/** What became of a test notification, and what to look at. Few systems say whether anybody could see it. */
export function desktopTestSentence(test: DesktopTest): DesktopTestSentence {
  const { tone, text } = outcomeOf(test);
  // Begins with a space because it is appended to a finished sentence. The tone stays as it was,
  // so a test can pass while alerts are off.
  const off = test.desktopEnabled
    ? ''
    : ' Desktop notifications are off in these settings, so alerts do not use them.';
  return { tone, text: text + off };
}

/**
 * There is no default case, so an outcome added to `DesktopTest` needs its own case here.
 */
function outcomeOf({ outcome, reason, allowed, shownAs }: DesktopTest): DesktopTestSentence {
  // Used where the owner must find the app in the system settings, so it needs a value even when
  // `shownAs` is null.
  const name = shownAs ?? PRODUCT_NAME;
  switch (outcome) {
    case 'sent': {
      const sent = shownAs === null ? 'Sent' : `Sent as ${shownAs}`;
      const fallback =
        shownAs === FALLBACK
          ? ` It shows under ${FALLBACK} because the ${PRODUCT_NAME} Start menu shortcut was not found (a development copy, or the shortcut was removed).`
          : '';
      // Decided before the reason is read: with `allowed` true, a reason of "setting_unreadable"
      // still gives "pass".
      if (allowed) {
        const text = `${sent}. The system says notifications are allowed, so it should be on screen now.`;
        return { tone: 'pass', text: text + fallback };
      }
      const text =
        reason === 'setting_unreadable'
          ? `${sent}, but Windows did not say whether notifications are allowed. Check that it appeared; if not, turn on notifications for ${name} in Windows Settings › System › Notifications.`
          : `${sent}. The system does not say whether it reached the screen (Do Not Disturb or Focus can hold it back), so check that it appeared.`;
      return { tone: 'warn', text: text + fallback };
    }
    case 'turned_off': {
      // An unknown code keeps the plain "turned off" and appears in brackets after it, as in
      // "turned off (constructor)".
      const words = ownEntry(WINDOWS_TURNED_OFF, reason ?? '') ?? 'turned off';
      const code = reason ? ` (${reason})` : '';
      return {
        tone: 'fail',
        text: `Not shown: the system says notifications are ${words}${code}. Turn them on for ${name} in the system settings, then send another test.`,
      };
    }
    case 'not_supported': {
      // Here an unknown code stands in for the words themselves: "no_screen" reads "Not shown:
      // no_screen."
      const words = reason ? (ownEntry(NOT_SUPPORTED, reason) ?? reason) : 'notifications cannot show here';
      return { tone: 'fail', text: `Not shown: ${words}. The Inbox and the digest still work.` };
    }
    case 'failed':
      return { tone: 'fail', text: `Not shown: it could not be sent (${reason ?? 'no reason given'}).` };
  }
}
