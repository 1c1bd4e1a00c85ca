import { readFileSync } from 'node:fs';
import nspell from 'nspell';
import { LATER_TRADE_WORDS, TRADE_WORDS } from './trade-words.ts';

/**
 * Tells whether a word is everyday English or a trade's. Some are names as well, as "Grace" is. With `isEarlier` it knows only
 * the words that earlier imports knew.
 */
export type IsHarmless = (word: string, isEarlier?: boolean) => boolean;

/** Trades write "downlight" and "showerscreen" in one. Ends that family names have too are left out. */
const THING =
  /(?<=^\p{L}{3,})(?:light|board|pipe|door|screen|top|room|work|wash|guard|trap|proof|mat|sheet|plate|panel|seal|joint|frame|point|clean|valve|box|pump|fitting|coat|blast|ware|floor)(?:e?s|ed|ing)?$/u;

const AGAIN = /^re(?=.{4})/;

const ALL_TRADE_WORDS = TRADE_WORDS.union(LATER_TRADE_WORDS);

let inUse: WeakRef<IsHarmless> | undefined;

/** Its dictionary is loaded for the first word, which takes a third of a second and 20 MB, and goes once nobody uses it. */
export function harmlessWords(): IsHarmless {
  const isHarmless = inUse?.deref() ?? withDictionary();
  inUse = new WeakRef(isHarmless);
  return isHarmless;
}

function withDictionary(): IsHarmless {
  let dictionary: ReturnType<typeof nspell> | undefined;
  const file = (name: string) => readFileSync(new URL(name, import.meta.resolve('dictionary-en-au')));
  return (word, isEarlier) => {
    dictionary ??= nspell(file('index.aff'), file('index.dic'));
    const tradeWords = isEarlier ? TRADE_WORDS : ALL_TRADE_WORDS;
    // In capitals, names would be right as well.
    const small = word.toLowerCase();
    return [small, small.replace(AGAIN, ''), small.replace(THING, '')].some(
      (each) => dictionary!.correct(each) || tradeWords.has(each.replace(/s$/, '')) || tradeWords.has(each),
    );
  };
}
