/*
 * Lists the scopes to enter in Google Cloud, each with a few words on what it is for. The label of
 * the Business Profile tick box is exported, so the box and the line that quotes it can share one
 * wording.
 */
import { GOOGLE_SCOPES } from '#shared/google-client.ts';
import styles from './google-sign-in.module.css';

export const BUSINESS_PROFILE_LABEL = 'Also ask for Business Profile access';

/**
 * The first item of each pair is also the React key, so it must not occur twice. The last pair
 * puts two scopes, openid and email, in one line.
 */
const GOOGLE_SCOPE_LINES = [
  [GOOGLE_SCOPES.searchConsole, 'Search Console, read only'],
  [GOOGLE_SCOPES.analytics, 'Google Analytics, read only'],
  [GOOGLE_SCOPES.businessProfile, `Business Profile, only if you tick "${BUSINESS_PROFILE_LABEL}"`],
  ['openid email', 'shows which Google account is connected'],
] as const;

/** What the consent screen of an owner's own client has to list. */
export function GoogleScopeLines() {
  return (
    <div className="small">
      <p>The scopes to add on the Data Access page:</p>
      <ul className={styles.scopes}>
        {GOOGLE_SCOPE_LINES.map(([scope, words]) => (
          <li key={scope}>
            <span className={`mono ${styles.address}`}>{scope}</span> <span className="muted">({words})</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
