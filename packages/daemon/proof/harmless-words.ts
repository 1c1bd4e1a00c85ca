import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import nspell from 'nspell';
import { TRADE_WORDS } from './trade-words.ts';

/** Tells whether a word can stand in any description: it is everyday English or a trade's, and nobody's name alone. */
export type IsHarmless = (word: string) => boolean;

/** Trades write "downlight" and "showerscreen" in one. Ends that family names have too are left out. */
const THING =
  /(?<=^\p{L}{3,})(?:light|board|pipe|door|screen|top|room|work|wash|guard|trap|proof|mat|sheet|plate|panel|seal|joint|frame|point|clean|valve|box|pump|fitting|coat|blast|ware|floor)(?:e?s|ed|ing)?$/u;

const AGAIN = /^re(?=.{4})/;

let loaded: WeakRef<IsHarmless> | undefined;

/** Loading the dictionary takes a third of a second and 20 MB, which go again once nobody needs it any more. */
export function harmlessWords(): IsHarmless {
  const words = loaded?.deref() ?? loadWords();
  loaded = new WeakRef(words);
  return words;
}

function loadWords(): IsHarmless {
  const folder = dirname(createRequire(import.meta.url).resolve('dictionary-en-au'));
  const file = (name: string) => readFileSync(join(folder, name));
  const dictionary = nspell(file('index.aff'), file('index.dic'));
  const isListed = (word: string) =>
    dictionary.correct(word) || TRADE_WORDS.has(word) || TRADE_WORDS.has(word.replace(/s$/, ''));
  return (word) => {
    // In capitals, names would be right as well.
    const small = word.toLowerCase();
    return [small, small.replace(AGAIN, ''), small.replace(THING, '')].some(isListed);
  };
}
