import { z } from 'zod';
import {
  googlePropertyListSchema,
  googleSignInStatusSchema as serviceSignInStatusSchema,
} from '#shared/daemon-registry/outputs/sign-ins.ts';
import { noInput, nullableBoolean } from '../building-blocks.ts';
import { call } from '../define.ts';

/** One attempt to sign in. */
export const googleSignInStatusSchema = serviceSignInStatusSchema.omit({ sessionId: true });
export type GoogleSignInStatus = z.infer<typeof googleSignInStatusSchema>;

export const googleSignInCalls = {
  'settings.googleSignInBegin': call(
    "Begins to sign in: Google's page opens in the browser, and the service waits for the answer.",
    z.strictObject({ includeBusinessProfile: z.boolean().default(false) }),
    googleSignInStatusSchema,
  ),
  'settings.googleSignInStatus': call(
    'Tells how the latest attempt stands.',
    noInput,
    googleSignInStatusSchema,
  ),
  'settings.googleSignInCancel': call(
    'Stops an attempt that waits for Google.',
    noInput,
    googleSignInStatusSchema,
  ),
  'settings.googleSignOut': call(
    'Signs out of Google.',
    noInput,
    z.object({
      signedOut: z.boolean(),
      /** Whether Google confirmed that the access is over; null when nobody was signed in. */
      revoked: nullableBoolean,
      message: z.string(),
    }),
  ),
  'settings.googleProperties': call(
    'Lists the Search Console sites and Analytics properties that the account can read.',
    noInput,
    googlePropertyListSchema,
  ),
};
