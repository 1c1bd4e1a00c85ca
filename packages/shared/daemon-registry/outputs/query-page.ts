import { z } from 'zod';
import { jsonRecordSchema } from '../primitives.ts';
import { nullableNumber } from './building-blocks.ts';

/** One page of the answer to an agent's SQL query. */
export const queryPageSchema = z.strictObject({
  columns: z.array(z.string()),
  rows: z.array(jsonRecordSchema),
  rowCount: z.number(),
  truncated: z.boolean(),
  durationMs: z.number(),
  offset: z.number().exactOptional(),
  hasMore: z.boolean().exactOptional(),
  nextOffset: nullableNumber.exactOptional(),
  /** "bytes" when the page had grown as large as a page may be. */
  endedBy: z.enum(['end', 'limit', 'bytes']).exactOptional(),
  /** Columns whose texts can come from outside the workspace, and carry nobody's orders. */
  untrustedColumns: z.array(z.string()).exactOptional(),
});
export type QueryPage = z.infer<typeof queryPageSchema>;
