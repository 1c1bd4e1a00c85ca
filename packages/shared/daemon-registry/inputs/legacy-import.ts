import { z } from 'zod';
import { clientGroupSchema } from '../primitives.ts';
import { optionalBoolean, optionalString, optionalStrings } from './building-blocks.ts';

/** The import of an earlier setup that was kept in folders. */
export const legacyImportInputSchema = z.strictObject({
  seoRoot: z.string(),
  googleConfigPath: optionalString,
  /** The folders to search for the sites' repositories. */
  searchRepoDirs: optionalStrings,
  dryRun: optionalBoolean,
  overwriteSiteUids: z.array(z.string().min(1)).max(500).exactOptional(),
  siteGroups: z.record(z.string().min(1), clientGroupSchema).exactOptional(),
});
