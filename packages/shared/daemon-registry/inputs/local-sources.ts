import { z } from 'zod';
import { positiveIntSchema } from '../primitives.ts';
import { optionalString, siteUidOnly } from './building-blocks.ts';

/** Where else a local business is found: Google Business Profile, Bing, the App Store and directories. */
export const localSourcesInputSchemas = {
  'gbp.importCsv': z.strictObject({
    siteUid: z.string(),
    csvText: z.string(),
    fileName: optionalString,
  }),
  'gbp.sync': z.strictObject({ siteUid: z.string(), days: positiveIntSchema.exactOptional() }),
  'gbp.summary': siteUidOnly,
  'bing.sync': siteUidOnly,
  'bing.saveApiKey': z.strictObject({ apiKey: z.string() }),
  'appStore.check': z.strictObject({ siteUid: z.string(), appStoreId: optionalString }),
  'directories.list': siteUidOnly,
  'directories.check': z.strictObject({
    siteUid: z.string(),
    directories: z.array(z.strictObject({ name: z.string(), url: z.string() })).exactOptional(),
  }),
};
