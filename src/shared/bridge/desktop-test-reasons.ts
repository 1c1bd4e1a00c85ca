/** Why a test of the desktop notifications showed nothing, in words, by the reason given with the outcome. */

/** For "turned_off": what Windows says of notifications. */
export const WINDOWS_TURNED_OFF: Readonly<Record<string, string>> = {
  DisabledForApplication: 'turned off for this app',
  DisabledForUser: 'turned off for your account',
  DisabledByGroupPolicy: 'turned off by a policy set on this computer',
  DisabledByManifest: 'turned off for this app',
};

/** For "not_supported". */
export const NOT_SUPPORTED: Readonly<Record<string, string>> = {
  no_session_bus: 'there is no desktop session bus here',
  no_notification_service: 'no notification service is running for this user',
  other_user: 'the notification service belongs to another user',
  unsupported: 'desktop notifications are not supported on this system yet',
  no_powershell: 'Windows PowerShell was not found',
  no_osascript: 'osascript was not found',
  closed: 'the background service is stopping',
};
