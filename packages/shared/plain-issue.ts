/*
 * Turns one Zod issue into the rest of a sentence that follows a field's name. The issue's code
 * picks the branch, the two tables give words for expected types and formats, and both size limits
 * go through one helper that words them by what is measured. Each branch returns text, so a code
 * without a case of its own still gives a phrase.
 */
import type { z } from 'zod';
import { plural } from './plain-number.ts';

const TYPES: Readonly<Record<string, string>> = {
  string: 'text',
  number: 'a number',
  int: 'a whole number',
  boolean: 'yes or no',
  array: 'a list',
  object: 'a set of fields',
  record: 'a set of fields',
};
const FORMATS: Readonly<Record<string, string>> = {
  email: 'an email address',
  url: 'a web address',
  datetime: 'a date and time',
  date: 'a date, such as 2026-05-31',
  time: 'a time of day',
  uuid: 'an id',
};

/**
 * What is wrong with a field, to stand after its name: "it has to have at least 4 characters". Limits that explain
 * themselves come before it.
 */
export function plainIssue(issue: Parameters<z.core.$ZodErrorMap>[0]): string {
  switch (issue.code) {
    case 'invalid_type':
      // An absent field has undefined as its input, so this has to come before the wording that
      // names the expected type.
      if (issue.input === undefined || issue.input === null) return 'it is missing';
      return `it has to be ${TYPES[issue.expected] ?? 'something else'}`;
    case 'invalid_value':
      return `it has to be ${issue.values.length === 1 ? '' : 'one of '}${issue.values.map(String).join(', ')}`;
    case 'too_small':
      if (issue.minimum === 1 && issue.origin === 'string') return 'it is empty';
      // Only an explicit false makes the limit strict; when `inclusive` is absent, the limit
      // itself is allowed.
      return sized(issue.origin, issue.inclusive === false ? 'more than' : 'at least', issue.minimum);
    case 'too_big':
      return sized(issue.origin, issue.inclusive === false ? 'less than' : 'at most', issue.maximum);
    case 'invalid_format':
      return FORMATS[issue.format]
        ? `it has to be ${FORMATS[issue.format]}`
        : 'it is not written as it has to be';
    case 'not_multiple_of':
      return `it has to be a multiple of ${issue.divisor}`;
    case 'unrecognized_keys':
      return `nothing is known of ${issue.keys.map((key) => `"${key}"`).join(', ')}`;
    default:
      return 'it does not fit';
  }
}

function sized(origin: string, bound: string, size: number | bigint): string {
  if (origin === 'string') return `it has to have ${bound} ${plural(Number(size), 'character')}`;
  // Anything that is not counted in characters or entries is compared by value: a number's minimum
  // of 5 reads "it has to be at least 5".
  if (['array', 'set', 'map'].includes(origin))
    return `it has to have ${bound} ${plural(Number(size), 'entry', 'entries')}`;
  return `it has to be ${bound} ${size}`;
}
