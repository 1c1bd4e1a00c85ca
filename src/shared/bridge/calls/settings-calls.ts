import { z } from 'zod';
import { optionalBoolean, optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  authStatusSchema,
  googleClientSourceSchema,
  savedSecretSchema,
} from '#shared/daemon-registry/outputs/sign-ins.ts';
import { microsSchema, positiveIntSchema, themeModeSchema } from '#shared/daemon-registry/primitives.ts';
import { noInput, nonEmptyText, nullableBoolean, texts } from '../building-blocks.ts';
import { call } from '../define.ts';

const optionalCap = positiveIntSchema.exactOptional();

/** The settings of the workspace. Of a secret they tell only whether it is saved. */
export const appSettingsSchema = z.object({
  googleAuthMode: z.enum(['none', 'oauth_pkce', 'service_account']),
  googleAccountEmail: nullableString,
  googleAccess: authStatusSchema.shape.googleAccess,
  googleClientId: nullableString,
  googleClientSecret: savedSecretSchema,
  googleScopes: texts,
  googleNextStep: nullableString,
  googleClientSource: googleClientSourceSchema.exactOptional(),
  /** This build ships a Google client, so that signing in needs no set-up. */
  googleBundledClient: optionalBoolean,
  dfsConfigured: z.boolean(),
  /** Stands in the place of the login. */
  dfsLoginMasked: nullableString,
  bingKeySaved: optionalBoolean,
  abrGuidSaved: optionalBoolean,
  /** Null while the system's keyring cannot be read. */
  pagespeedKeySaved: nullableBoolean.exactOptional(),
  /** Saved, though another sign-in may be in use. */
  serviceAccountSaved: optionalBoolean,
  /** The window sets none to 0, but the service takes that from others: it allows no paid checks. */
  spendCaps: z.object({
    runCapMicros: microsSchema,
    dailyCapMicros: microsSchema,
    monthlySiteCapMicros: microsSchema,
  }),
  /** How often the service looks for due work, in words. */
  schedulerCadence: nullableString,
  mcpPort: positiveIntSchema,
  mcpRunning: z.boolean(),
  socketPath: z.string(),
  dataDir: z.string(),
  localTz: z.string(),
  secretStoreStatus: z.enum(['unlocked', 'locked', 'unavailable']),
  theme: themeModeSchema.exactOptional(),
});
export type AppSettings = z.infer<typeof appSettingsSchema>;

const saved = z.object({ saved: z.boolean() });

/** A secret goes to the system's keyring, and no answer ever carries it back. */
export const settingsCalls = {
  'settings.get': call('Reads the settings of the workspace.', noInput, appSettingsSchema),
  'settings.update': call(
    'Changes the spend caps given.',
    z.strictObject({
      runCapMicros: optionalCap,
      dailyCapMicros: optionalCap,
      /** For sites without a cap of their own. */
      monthlySiteCapMicros: optionalCap,
    }),
    appSettingsSchema,
  ),
  'settings.saveSecret': call(
    'Saves the sign-in to DataForSEO, or a way to sign in to Google.',
    z.strictObject({
      kind: z.enum(['dfs_credentials', 'google_service_account', 'google_oauth_client']),
      /** DataForSEO's login, or the id of the Google client. */
      login: optionalString,
      secret: nonEmptyText,
    }),
    saved.extend({ message: z.string() }),
  ),
  'bing.saveApiKey': call(
    'Saves the key to Bing Webmaster Tools.',
    z.strictObject({ apiKey: nonEmptyText }),
    saved,
  ),
  'au.saveAbrGuid': call(
    'Saves what the Australian Business Register knows the owner by.',
    z.strictObject({ guid: nonEmptyText }),
    saved,
  ),
};
