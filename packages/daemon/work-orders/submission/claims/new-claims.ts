import type { Auditor } from './auditor.ts';
import type { Said } from './said.ts';

/** Long lists have the same price thousands of times. */
const MOST_COMPARED = 200;

/**
 * What a change claims, and whether one of these claims only says in other words what is gone from the pages. A claim that
 * stands excuses itself and no copy of it, so each is counted, in all files together: what moves to another page is nothing new.
 */
export function newClaims<Claim extends Said, Saved>(
  before: readonly Claim[],
  now: readonly Claim[],
  { subject, mayBeReworded }: Auditor<Claim, Saved>,
): { claims: Claim[]; isReworded(claim: Claim): boolean } {
  const keyOf = (claim: Claim) => `${claim.value} ${subject(claim)}`;
  const stood = Map.groupBy(before, keyOf);
  const claims = now.filter((claim) => !stood.get(keyOf(claim))?.pop());
  const gone = [...stood.values()].flat();
  const subjects = new Set(gone.map(subject));
  const byValue = Map.groupBy(gone, leastValue);
  const isReworded = (claim: Claim) => {
    const its = subject(claim);
    // Whatever stood there with another value hasn't been reworded, but got that of something else.
    const hasNewWords = !subjects.has(its);
    const same = byValue.get(leastValue(claim)) ?? [];
    const at = same
      .slice(0, MOST_COMPARED)
      .findIndex((each) => subject(each) === its || (hasNewWords && mayBeReworded(each, claim)));
    if (at !== -1) same.splice(at, 1);
    return at !== -1;
  };
  return { claims, isReworded };
}

/** Who wrote "$450 to $650" may also write "from $450", and who wrote "(08) 9335 1234" also "9335 1234". */
function leastValue({ value }: Said): string {
  return value.replace(/-.*|^0[2378](?=\d{8}$)/, '');
}
