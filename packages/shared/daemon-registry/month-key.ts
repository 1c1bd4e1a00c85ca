import { z } from 'zod';

/** A calendar month, written YYYY-MM. */
export const monthKeySchema = z.string().regex(/^\d{4}-(0[1-9]|1[0-2])$/, 'Use YYYY-MM.');
