import type { PageContent } from '../sources/web/read-content.ts';

/** How a page as it is served falls short of what visitors see, once its scripts have run. */
export interface ScriptedGap {
  /** How many words only scripts put there, of how many that visitors see. Null when that is no great part. */
  words: { scripted: number; shown: number } | null;
  /** What scripts say otherwise to search engines. */
  changed: ('title' | 'canonical')[];
}

/** A notice about cookies has as many, and is missed by nobody. */
const MIN_WORDS = 50;
const MIN_SHARE = 1 / 3;

/** Null where scripts change nothing that matters. */
export function scriptedGap(served: PageContent, shown: PageContent): ScriptedGap | null {
  const inHtml = new Set(pairs(served));
  const isThere = pairs(shown).map((pair) => inHtml.has(pair));
  const scripted = isThere.filter((is, at) => !is && !isThere[at - 1]).length;
  const isGreat = scripted >= MIN_WORDS && scripted >= isThere.length * MIN_SHARE;
  const changed = (['title', 'canonical'] as const).filter(
    (field) => served[field] !== null && shown[field] !== null && shown[field] !== served[field],
  );
  if (!isGreat && changed.length === 0) return null;
  return { words: isGreat ? { scripted, shown: isThere.length } : null, changed };
}

/** Each word with the next, as sliders repeat them. Scripts take headings apart into single letters to move them. */
function pairs({ text }: PageContent): string[] {
  const words = text.match(/\S{2,}/g) ?? [];
  return words.map((word, at) => `${word} ${words[at + 1]}`);
}
