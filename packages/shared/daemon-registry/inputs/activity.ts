import { z } from 'zod';
import { activityEventStatusSchema } from '../primitives.ts';
import { optionalCount, optionalString } from './building-blocks.ts';

export const activityListInputSchema = z.strictObject({
  siteUid: optionalString,
  status: activityEventStatusSchema.exactOptional(),
  limit: optionalCount,
});
