import { AppError } from '#shared/errors/app-error.ts';
import { BrandMatcher } from './brand-matcher.ts';
import { listedNames } from './brand-terms.ts';
import { wordsOf } from './phrases.ts';

/** Few people type more characters than this. */
const LONG_QUERY = 100;
/** On a busy computer even an honest pattern can run out of time once. */
const TRIES = 3;

/** Refuses brand terms that would sort a site's searches wrongly, or never finish. */
export function checkBrandTerms(terms: string, flags: string): void {
  if (!listedNames(terms)) checkPattern(terms, flags);
  else if (wordsOf(terms).length === 0) {
    throw refusal('The brand terms name nothing.', 'Type the names that people search for.');
  }
}

function checkPattern(pattern: string, flags: string): void {
  const brand = matcherFor(pattern, flags);
  if (brand.match([''])[0]) {
    throw refusal(
      'The brand pattern matches every search.',
      'Look for an alternative without text, such as "acme|".',
    );
  }
  const takesTooLong = (text: string) =>
    Array(TRIES)
      .fill(text)
      .every((again) => brand.match([again])[0] === null);
  if (strainingTexts(pattern).some(takesTooLong)) {
    throw refusal(
      'The brand pattern takes too long on some searches.',
      'Simplify it: leave out a repetition inside another, as in (a+)+.',
    );
  }
}

function matcherFor(pattern: string, flags: string): BrandMatcher {
  try {
    return new BrandMatcher(pattern, flags);
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    throw refusal(
      `The brand pattern can't be read. ${error.message}.`,
      'To find a name as it is written, type only the name.',
    );
  }
}

/** Repetitions that fail at their end, on which a careless pattern tries every way of dividing them. */
function strainingTexts(pattern: string): string[] {
  const parts = new Set(['a', '1', 'ab ', ...(pattern.match(/[\p{L}\p{N}]+/gu) ?? [])]);
  return [...parts].slice(0, 20).map((part) => `${part.repeat(LONG_QUERY / part.length)}!`);
}

function refusal(message: string, next: string): AppError {
  return new AppError('invalid_input', message, { field: 'brandExcludeRegex' }, next);
}
