import type { Auditor, Judgement } from './auditor.ts';
import type { Said } from './said.ts';

/** Long lists have the same price thousands of times. */
const MOST_COMPARED = 200;

interface ComparedClaims<Claim, Saved> {
  /** Those to be held against the facts. */
  claims: readonly Claim[];
  /** Whether one of them says nothing but what the pages said before. */
  isOld(claim: Claim): boolean;
  /** Finds what the owner has saved since to correct it. */
  judgeOld?: ((claim: Claim, saved: readonly Saved[]) => Judgement | undefined) | undefined;
}

/**
 * What a change claims, and whether one of these claims only says in other words what is gone from the pages. A claim that
 * stands excuses itself and no copy of it, so each is counted, in all files together: what moves to another page is nothing new.
 */
export function newClaims<Claim extends Said, Saved>(
  before: readonly Claim[],
  now: readonly Claim[],
  { subject, mayBeReworded }: Auditor<Claim, Saved>,
): ComparedClaims<Claim, Saved> {
  const keyOf = (claim: Claim) => `${claim.value} ${subject(claim)}`;
  const stood = Map.groupBy(before, keyOf);
  const claims = now.filter((claim) => !stood.get(keyOf(claim))?.pop());
  const gone = [...stood.values()].flat();
  const subjects = new Set(gone.map(subject));
  const byValue = Map.groupBy(gone, leastValue);
  const isOld = (claim: Claim) => {
    const its = subject(claim);
    // Whatever stood there with another value hasn't been reworded, but got that of something else.
    const hasNewWords = !subjects.has(its);
    const same = byValue.get(leastValue(claim)) ?? [];
    const at = same
      .slice(0, MOST_COMPARED)
      .findIndex(
        (each) =>
          !areOtherRanges(each, claim) &&
          (subject(each) === its || (hasNewWords && mayBeReworded(each, claim))),
      );
    if (at !== -1) same.splice(at, 1);
    return at !== -1;
  };
  return { claims, isOld };
}

/**
 * The same of a text for whole pages, which is held against the facts also for what it only says again. Titles, descriptions
 * and data repeat the page, so here a claim that stands excuses its copies.
 */
export function claimsForPages<Claim extends Said, Saved>(
  before: readonly Claim[],
  now: readonly Claim[],
  auditor: Auditor<Claim, Saved>,
): ComparedClaims<Claim, Saved> {
  const { claims, isOld } = newClaims(before, now, auditor);
  const added = new Set(claims);
  const isCopy = (claim: Claim) =>
    before.some((each) => leastValue(each) === leastValue(claim) && auditor.mayBeReworded(each, claim));
  const isSaidAgain = auditor.isSaidAgain ?? isCopy;
  const beforeAndNow = [...before, ...now];
  return {
    claims: now,
    isOld: (claim) => !added.has(claim) || isSaidAgain(claim, before) || isOld(claim),
    judgeOld: auditor.judgeOld && ((claim, saved) => auditor.judgeOld!(claim, saved, beforeAndNow)),
  };
}

/** "$450 to $690" isn't "$450 to $650" in other words. */
function areOtherRanges(one: Said, other: Said): boolean {
  return one.value !== other.value && one.value.includes('-') && other.value.includes('-');
}

/** Who wrote "$450 to $650" may also write "from $450", and who wrote "(08) 9335 1234" also "9335 1234". */
function leastValue({ value }: Said): string {
  return value.replace(/-.*|^0[2378](?=\d{8}$)/, '');
}
