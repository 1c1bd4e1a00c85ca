/** What only regular expressions have. */
const SIGNS_OF_PATTERN = [
  /[\\^[\]{}]/,
  /\$$/,
  /[.)][*+]/,
  // Between names in a list, there are blanks beside it.
  /\S\||\|\S/,
  // As in code: "/acme/i"
  /^\/.*\/[a-z]*$/,
  // A bracket that isn't closed
  /\([^)]*$/,
  // In a list it can end a name: "Sew What?, Sewwhat".
  /^[^,;\n]*\?[^,;\n]*$/,
];
/** Slashes also stand within names, beside single letters and in numbers: "Acme P/L", "24/7". */
const BETWEEN_NAMES = /[,;|•\n]|\sor\s|(?<=[a-z]\w|\s)\/|\/(?=[a-z]\w|\s)/i;

/** The names that an owner lists as brand terms; null where these are a regular expression. */
export function listedNames(terms: string): string[] | null {
  return SIGNS_OF_PATTERN.some((sign) => sign.test(terms)) ? null : terms.split(BETWEEN_NAMES);
}
