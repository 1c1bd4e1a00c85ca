import { z } from 'zod';
import { noInput } from './inputs/building-blocks.ts';

/** The key goes to the operating system's keyring. The answers are closed, so that none can carry it back. */

export const pagespeedKeyInputSchemas = {
  'pagespeed.saveApiKey': z.strictObject({ apiKey: z.string().min(1).max(512) }),
  'pagespeed.removeApiKey': noInput,
};

export const pagespeedKeyOutputSchemas = {
  'pagespeed.saveApiKey': z.strictObject({ ok: z.literal(true) }),
  /** `removed` is false when no key was saved. */
  'pagespeed.removeApiKey': z.strictObject({ ok: z.literal(true), removed: z.boolean() }),
};
