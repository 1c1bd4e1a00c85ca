/**
 * The reasons behind the sentences that were stored before reasons had names, by words that stand in one only. They
 * stay as they were then, however the sentences are worded now. Of several the first counts: days that could not be
 * read name what was in the way.
 */
const WORDS: readonly (readonly [words: string, reason: string])[] = [
  ['is not connected to Google.', 'google_not_connected'],
  ['There is no Google client to sign in with.', 'google_client_missing'],
  ['Google access has expired.', 'google_access_expired'],
  ['The Google sign-in does not include', 'google_scope_missing'],
  ['The Google account has no access to this property', 'google_no_access'],
  ["Google's limit for", 'google_quota'],
  ['API is not switched on in the Google project.', 'google_api_off'],
  ['Google allows the Google project no requests', 'google_no_allowance'],
  ['Google has closed', 'google_project_closed'],
  ['Google does not accept the API key', 'google_key_refused'],
  ['Google does not accept the OAuth client.', 'google_client_refused'],
  ["Google does not accept the service account's key.", 'google_account_key_refused'],
  ['The clock of this computer is wrong', 'google_wrong_clock'],
  ['The administrator of the Google account does not allow', 'google_blocked_by_administrator'],
  ['has nothing under this name.', 'google_not_found'],
  ['Google could not load the page.', 'google_page_failed'],
  ['refused the request as faulty.', 'google_bad_request'],
  ['Your desktop keyring is locked.', 'keyring_locked'],
  ['No system keyring can be reached', 'keyring_no_service'],
  ['This desktop login has no default keyring yet.', 'keyring_no_default_keyring'],
  ['The system keyring did not answer in time.', 'keyring_no_answer'],
  ["The site's Google Analytics property ID is not valid", 'site_settings:ga4_property_id'],
  ['of search figures up to', 'gsc_coverage:missing_days'],
  ['is out of order at the moment.', 'google_trouble'],
  ['is out of order: it answers with HTTP', 'http_status'],
  ['This computer has no internet connection.', 'offline'],
  ['did not answer in time.', 'timeout'],
  ['could not be found on the internet.', 'dns_failure'],
  ['offers no secure connection that can be trusted.', 'tls_failure'],
  ['refused the connection.', 'connection_failure'],
  ['redirects too many times.', 'too_many_redirects'],
  ['gave no complete answer.', 'network_error'],
  ['is on a private network', 'blocked_by_guard'],
];

export function reasonInWords(sentence: string): string {
  return WORDS.find(([words]) => sentence.includes(words))?.[1] ?? 'other';
}
