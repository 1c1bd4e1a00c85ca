import type { AbnValidation } from '#shared/daemon-registry/outputs/business-numbers.ts';

/** The first digit counts one less than it reads. */
const WEIGHTS = [10, 1, 3, 5, 7, 9, 11, 13, 15, 17, 19];

/** Whether a text can be an Australian Business Number, by its check digits. Asks nobody. */
export function validateAbn(text: string): AbnValidation {
  const normalized = text.replace(/^\s*abn\b[\s:.]*/i, '').replaceAll(/[\s-]/g, '');
  const error = problemOf(normalized);
  return error === null
    ? { valid: true, normalized, formatted: normalized.replace(/(..)(...)(...)(...)/, '$1 $2 $3 $4') }
    : { valid: false, normalized, formatted: null, error };
}

function problemOf(digits: string): string | null {
  if (!/^\d{11}$/.test(digits)) return 'An ABN has 11 digits.';
  const sum = WEIGHTS.reduce(
    (total, weight, at) => total + weight * (Number(digits[at]) - (at === 0 ? 1 : 0)),
    0,
  );
  const isSound = sum % 89 === 0 && !digits.startsWith('0');
  return isSound ? null : 'The check digits do not match, so at least one digit is wrong.';
}
