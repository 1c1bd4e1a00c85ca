/** What only a regular expression has. A question mark can end a name in a list as well: "Sew What?, Sewwhat". */
const SIGN_OF_PATTERN = /[\\^[\]{}]|\S\||\|\S|^\/.*\/[a-z]*$|[.)][*+]|\$$|\([^)]*$|^[^,;\n]*\?[^,;\n]*$/;
/** Slashes also stand within names, between single letters and numbers: "Acme P/L", "24/7". */
const BETWEEN_NAMES = /[,;|•\n]|\sor\s|(?<!\b(?:\w|\d+))\/|\/(?!(?:\w|\d+)\b)/i;

/** The names that an owner lists as brand terms; null where these are a regular expression. */
export function listedNames(terms: string): string[] | null {
  return SIGN_OF_PATTERN.test(terms) ? null : terms.split(BETWEEN_NAMES);
}
