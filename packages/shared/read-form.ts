import type { z } from 'zod';
import { parseJson } from './parse-json.ts';

/**
 * A JSON text of the given form, or null when it is missing or anything else. Nothing is said of what was wrong,
 * since the parser's messages quote the text, and many of these texts hold secrets.
 */
export function readForm<Form extends z.ZodType>(form: Form, json: string | null): z.output<Form> | null {
  if (json === null) return null;
  return form.safeParse(parseJson(json)).data ?? null;
}
