import { z } from 'zod';
import { optionalNullableString } from './building-blocks.ts';

/** A playbook's addendum is written for one site, or without a site for all of them. */
export const playbooksInputSchemas = {
  'playbooks.list': z.strictObject({ siteUid: optionalNullableString }).optional(),
  'playbooks.saveAddendum': z.strictObject({
    slug: z.string(),
    siteUid: optionalNullableString,
    content: z.string(),
  }),
};
