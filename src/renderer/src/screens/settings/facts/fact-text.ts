import { upperFirst } from '#shared/key-to-words.ts';
import { parseJson } from '#shared/parse-json.ts';

const ABBREVIATIONS: ReadonlySet<string> = new Set(['abr', 'abn', 'gbp', 'gsc', 'ga4', 'csv', 'api', 'url']);

/** Where a fact comes from, in words: "abr_lookup" reads "ABR lookup". */
export function factSourceLabel(kind: string): string {
  const words = kind
    .split('_')
    .filter(Boolean)
    .map((word, index) => {
      if (ABBREVIATIONS.has(word)) return word.toUpperCase();
      return index === 0 ? upperFirst(word) : word;
    });
  return words.join(' ') || kind;
}

/** A fact's value as people read it. What holds several values stays as it is stored. */
export function factValueText(valueJson: string): string {
  const value = parseJson(valueJson);
  return ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : valueJson;
}
