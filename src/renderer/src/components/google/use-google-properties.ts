/*
 * Makes two calls in a row: the settings tell whether Google is connected, and only then are the
 * properties asked for. The outcome is one object with the lists and the reason for any gap.
 */
import { inWords } from '../../bridge/in-words.ts';
import { useCall } from '../../bridge/use-call.ts';
import { type GoogleProperties, listProblem } from './google-property-lists.ts';

const NOT_CONNECTED =
  'Google is not connected, so properties cannot be picked from a list or checked. Sign in under Settings, Sign-ins and keys.';

/** What the signed-in Google account can read, for the property fields of a form. */
export function useGoogleProperties(enabled = true): GoogleProperties {
  const settings = useCall('settings.get', {}, { enabled });
  const connected = settings.data ? settings.data.googleAccess === 'connected' : null;
  // Stays off while `connected` is null or false.
  const listed = useCall('settings.googleProperties', {}, { enabled: enabled && connected === true });
  return { connected, lists: listed.data ?? null, note: noteOn(connected, listed) };
}

function noteOn(
  connected: boolean | null,
  { error, data }: Pick<ReturnType<typeof useCall<'settings.googleProperties'>>, 'error' | 'data'>,
): string | null {
  // Not known yet is not the same as not connected, so nothing is claimed.
  if (connected === null) return null;
  if (!connected) return NOT_CONNECTED;
  if (error) return inWords(error);
  // `listProblem` gives an empty string when both lists were read; that becomes null, since the
  // fields fall back to their own text only on null.
  return (data && listProblem(data.gscError, data.ga4Error)) || null;
}
