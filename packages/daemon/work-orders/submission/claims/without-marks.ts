/** Names of fields that the owner needn't read, unlike those that tell what a price is for: { wash: '$45' }, "Service: $190". */
const UNTOLD_FIELD =
  /^[\s"'%$*]*(?:(?:export|const|let|set|var) )*(?:a|alt|amount|answer|aria-label|body|content|cost|desc(?:ription)?|details?|fee|heading|intro|item|job|label|name|note|package|plan|price|product|q|question|(?:new|service|size|treatment)(?!: (?:from )?\$)|summary|text|title|value)["'*]*\s?[:=]|^\s*(?:export )?const (?=\w)/i;

/** As people write it who don't write programs, and without brackets that lack the other one. */
export function withoutMarks(text: string): string {
  return text
    .replace(UNTOLD_FIELD, ' ')
    .replace(/ -?%\s*$/, '')
    .replaceAll(/(?:[\s"“”`{}|*#<>=]|(?<!\w)'|'(?!\w)|\((?![^()]*\))|(?<!\([^()]*)\))+/g, ' ')
    .replaceAll(/^(?:[\s,:;&-]|(?:and|but|or|plus|then)\b)+|[ .]+(?=[,:])|[\s,:;&/-]+$/gi, '');
}
