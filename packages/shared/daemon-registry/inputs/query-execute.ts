import { z } from 'zod';
import { optionalCount } from './building-blocks.ts';

/** A read-only SQL query over the documented views. */
export const queryExecuteInputSchema = z.strictObject({
  sql: z.string(),
  params: z.array(z.union([z.string(), z.number(), z.null()])).exactOptional(),
  limit: optionalCount,
  offset: optionalCount,
});
