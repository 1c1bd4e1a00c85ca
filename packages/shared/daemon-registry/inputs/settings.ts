/*
 * Validates input for reading settings, changing spend caps, storing and clearing credentials,
 * signing in to Google and managing agent tokens. The sign-in is split into begin, status and
 * cancel, and of these only begin takes options.
 */
import { z } from 'zod';
import { intSchema, mcpClientKindSchema, microsSchema } from '../primitives.ts';
import { noInput, optionalBoolean, optionalString } from './building-blocks.ts';

/**
 * The sign-in's timeoutMs runs from one second to 15 minutes, so 900,000 passes and 900,001 does
 * not. loopbackPort starts at 1,024, which leaves out the ports that many systems reserve for
 * privileged processes. clearCredentials takes one provider per call and lists the Google sign-in
 * and the Google client separately, so clearing both takes two calls.
 */
export const settingsInputSchemas = {
  'settings.get': noInput,
  'settings.updateSpendCaps': z.strictObject({
    runCapMicros: microsSchema.exactOptional(),
    dailyCapMicros: microsSchema.exactOptional(),
    /** The cap that new sites begin with. */
    defaultMonthlySiteCapMicros: microsSchema.exactOptional(),
  }),
  'auth.status': noInput,
  /** The service account's key file, as text. */
  'auth.saveGoogleServiceAccount': z.strictObject({ json: z.string() }),
  'auth.saveGoogleOAuthClient': z.strictObject({
    clientId: z.string(),
    clientSecret: optionalString,
  }),
  'auth.googleSignIn.begin': z
    .strictObject({
      includeBusinessProfile: optionalBoolean,
      timeoutMs: intSchema.min(1_000).max(900_000).exactOptional(),
      /** Where the browser brings the sign-in's answer. */
      loopbackPort: intSchema.min(1_024).max(65_535).exactOptional(),
    })
    .optional(),
  'auth.googleSignIn.status': noInput,
  'auth.googleSignIn.cancel': noInput,
  'auth.googleProperties': noInput,
  'auth.googleCheck': noInput,
  'auth.saveDfsCredentials': z.strictObject({ login: z.string(), password: z.string() }),
  'auth.clearCredentials': z.strictObject({
    provider: z.enum(['google_oauth', 'google_sa', 'dfs', 'google_oauth_client']),
  }),
  'mcp.tokens.list': noInput,
  'mcp.tokens.create': z.strictObject({
    name: z.string(),
    grants: z.array(z.enum(['read', 'write'])).exactOptional(),
  }),
  'mcp.tokens.revoke': z.strictObject({ profileId: z.string() }),
  'mcp.printConfig': z
    .strictObject({
      client: mcpClientKindSchema.exactOptional(),
      token: optionalString,
      reveal: optionalBoolean,
    })
    .optional(),
};
