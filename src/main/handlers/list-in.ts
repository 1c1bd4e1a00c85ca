import { parseJson } from '#shared/parse-json.ts';

/** The list that a stored JSON text holds. A damaged one counts as empty, so that the rest can be shown. */
export function listIn<Item>(json: string | null | undefined): Item[] {
  const value = parseJson(json ?? '');
  return Array.isArray(value) ? value : [];
}
