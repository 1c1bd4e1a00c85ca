import type { Auditor } from './auditor.ts';
import { LANDLINE } from './judge-number.ts';
import type { Said } from './phrases.ts';

/** What a change claims. */
export interface NewClaims<Claim> {
  claims: Claim[];
  /** Whether a claim only says in other words what is gone from the pages. */
  isReworded(claim: Claim): boolean;
}

/**
 * A claim that stands excuses itself and no copy of it, so each is counted, in all files together: what moves to another page
 * is nothing new.
 */
export function newClaims<Claim extends Said>(
  before: readonly Claim[],
  now: readonly Claim[],
  auditor: Pick<Auditor<Claim, never>, 'subject' | 'mayBeReworded'>,
): NewClaims<Claim> {
  const keyOf = (claim: Claim) => `${claim.value} ${auditor.subject(claim)}`;
  const stood = Map.groupBy(before, keyOf);
  const claims = now.filter((claim) => !stood.get(keyOf(claim))?.pop());
  return { claims, isReworded: rewordingOf([...stood.values()].flat(), auditor) };
}

/** Long lists have the same price thousands of times. */
const MOST_COMPARED = 200;

/** What is gone may have been reworded, once. */
function rewordingOf<Claim extends Said>(
  gone: readonly Claim[],
  { subject, mayBeReworded }: Pick<Auditor<Claim, never>, 'subject' | 'mayBeReworded'>,
): (claim: Claim) => boolean {
  const subjects = new Map(gone.map((claim) => [claim, subject(claim)]));
  const wereSaid = new Set(subjects.values());
  const byEnd = new Map<string, Set<Claim>>();
  for (const claim of gone)
    for (const end of endsOf(claim)) byEnd.getOrInsertComputed(end, () => new Set()).add(claim);
  return (claim) => {
    const its = subject(claim);
    const same = byEnd.get(endsOf(claim)[0]!) ?? new Set();
    const before =
      same.values().find((each) => subjects.get(each) === its) ??
      // Whatever stood there with another value hasn't been reworded, but got that of something else.
      (wereSaid.has(its)
        ? undefined
        : same
            .values()
            .take(MOST_COMPARED)
            .find((each) => mayBeReworded(each, claim)));
    if (!before) return false;
    for (const end of endsOf(before)) byEnd.get(end)!.delete(before);
    return true;
  };
}

/** Who wrote "$450 to $650" may also write "from $450", and who wrote "(08) 9335 1234" also "9335 1234". */
function endsOf({ value }: Said): string[] {
  return LANDLINE.test(value) ? [value, value.slice(2)] : value.split('-');
}
