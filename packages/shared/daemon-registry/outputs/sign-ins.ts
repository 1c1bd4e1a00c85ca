import { z } from 'zod';
import { nullableString } from './building-blocks.ts';

/** "unknown" while the operating system's keyring cannot be read. */
export const savedSecretSchema = z.enum(['set', 'not_set', 'unknown']);

/** The client that Google sees: one the owner registered, or the one that ships with the application. */
export const googleClientSourceSchema = z.enum(['own', 'bundled', 'none']);

/** Which sign-ins and keys are saved. Never holds any of them. */
export const authStatusSchema = z.object({
  /** The sign-in in use; another may be saved beside it. */
  googleMode: z.enum(['oauth', 'service_account', 'none']),
  googleConfigured: z.boolean(),
  googleAccountHint: nullableString,
  dfsConfigured: z.boolean(),
  bingConfigured: z.boolean().exactOptional(),
  abrGuidConfigured: z.boolean().exactOptional(),
  pagespeedKey: savedSecretSchema.exactOptional(),
  serviceAccountConfigured: z.boolean().exactOptional(),
  keyringAvailable: z.boolean(),
  keyringLocked: z.boolean(),
  keyringError: nullableString,
  googleClient: z.object({
    clientId: nullableString,
    clientSecret: savedSecretSchema,
    source: googleClientSourceSchema.exactOptional(),
    bundledAvailable: z.boolean().exactOptional(),
  }),
  googleAccess: z.enum(['connected', 'expired', 'not_connected', 'keyring_locked', 'keyring_unavailable']),
  googleAccountEmail: nullableString,
  googleScopes: z.array(z.string()),
  googleNextStep: nullableString,
});
export type AuthStatus = z.infer<typeof authStatusSchema>;

/** A Google sign-in that goes on in the browser. */
export const googleSignInStatusSchema = z.object({
  state: z.enum(['idle', 'pending', 'complete', 'failed', 'cancelled']),
  sessionId: nullableString,
  authUrl: nullableString,
  redirectUri: nullableString,
  requestedScopes: z.array(z.string()),
  grantedScopes: z.array(z.string()),
  missingScopes: z.array(z.string()),
  email: nullableString,
  startedAt: nullableString,
  expiresAt: nullableString,
  finishedAt: nullableString,
  reason: z
    .enum([
      'denied',
      'expired',
      'state_mismatch',
      'port_in_use',
      'missing_scope',
      'client_misconfigured',
      'exchange_failed',
      'keyring_unavailable',
    ])
    .nullable(),
  message: nullableString,
});
export type GoogleSignInStatus = z.infer<typeof googleSignInStatusSchema>;

export const googleCheckResultSchema = z.object({
  checkedAt: z.string(),
  clientSource: googleClientSourceSchema,
  checks: z.array(
    z.object({
      id: z.enum([
        'client',
        'client_accepted',
        'sign_in',
        'search_console_api',
        'analytics_admin_api',
        'analytics_data_api',
      ]),
      label: z.string(),
      status: z.enum(['pass', 'fail', 'warn', 'skipped']),
      detail: z.string(),
      next: nullableString,
      link: nullableString,
    }),
  ),
});
export type GoogleCheckResult = z.infer<typeof googleCheckResultSchema>;

/** What the signed-in account can read. Search Console and Analytics fail apart from each other. */
export const googlePropertyListSchema = z.object({
  account: nullableString,
  gsc: z.array(z.object({ siteUrl: z.string(), permissionLevel: nullableString })).nullable(),
  gscError: nullableString,
  ga4: z
    .array(z.object({ propertyId: z.string(), displayName: z.string(), accountName: nullableString }))
    .nullable(),
  ga4Error: nullableString,
});
export type GooglePropertyList = z.infer<typeof googlePropertyListSchema>;
