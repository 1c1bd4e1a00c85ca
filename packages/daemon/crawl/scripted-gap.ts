import { type PageContent, wordsOf } from '../sources/web/read-content.ts';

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
  const words = wordsOf(shown);
  const left = new Map<string, number>();
  for (const word of wordsOf(served)) left.set(word, (left.get(word) ?? 0) + 1);
  let scripted = 0;
  for (const word of words) {
    const count = left.get(word) ?? 0;
    if (count === 0) scripted += 1;
    else left.set(word, count - 1);
  }
  const isGreat = scripted >= MIN_WORDS && scripted >= words.length * MIN_SHARE;
  const changed = (['title', 'canonical'] as const).filter(
    (field) => served[field] !== null && shown[field] !== null && shown[field] !== served[field],
  );
  if (!isGreat && changed.length === 0) return null;
  return { words: isGreat ? { scripted, shown: words.length } : null, changed };
}
