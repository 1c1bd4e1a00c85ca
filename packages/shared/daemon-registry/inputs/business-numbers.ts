import { z } from 'zod';
import { optionalBoolean, optionalString } from './building-blocks.ts';

/** Australian business numbers, and the register that knows them. */
export const businessNumbersInputSchemas = {
  'au.validateAbn': z.strictObject({ abn: z.string() }),
  'au.lookupAbn': z.strictObject({
    abn: z.string(),
    siteUid: optionalString,
    /** Keep the answer as a verified fact of the site. */
    saveFact: optionalBoolean,
  }),
  /** The identifier that the register's web service knows a caller by. */
  'au.saveAbrGuid': z.strictObject({ guid: z.string() }),
};
