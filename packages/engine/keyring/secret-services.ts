/** Under which service the operating system's keyring keeps each provider's secret. None goes into a database. */
export const SECRET_SERVICES = {
  /** The owner's Google sign-in. */
  googleOAuth: 'google-oauth',
  /** The client secret of the owner's own OAuth client; its id is a workspace setting. */
  googleOAuthClient: 'google-oauth-client',
  googleServiceAccount: 'google-sa',
  dataforseo: 'dataforseo',
} as const;

export type SecretService = (typeof SECRET_SERVICES)[keyof typeof SECRET_SERVICES];
