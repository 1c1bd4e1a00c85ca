import { parseJson } from '#shared/parse-json.ts';

/** The object a stored JSON text holds; an empty one for anything else. */
export function safeJsonObject(text: string | null | undefined): Record<string, unknown> {
  const value = parseJson(text ?? '{}');
  return value !== null && typeof value === 'object' && !Array.isArray(value) ? { ...value } : {};
}
