import { z } from 'zod';
import { intSchema, microsSchema, nonNegativeIntSchema } from '../primitives.ts';

/** Null in an answer means that nobody knows; it never stands for 0 or an empty text. */
export const nullableNumber = z.number().nullable();
export const nullableString = z.string().nullable();
export const nullableInt = intSchema.nullable();
export const nullableCount = nonNegativeIntSchema.nullable();
export const nullableMicros = microsSchema.nullable();

/** "Done", where later versions may add to the answer. */
export const okTrue = z.object({ ok: z.literal(true) });
/** "Done", and nothing else. */
export const closedOkTrue = z.strictObject({ ok: z.literal(true) });

/** A stored yes or no. */
export const flagSchema = z.literal([0, 1]);
