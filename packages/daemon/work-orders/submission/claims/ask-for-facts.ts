import type { Auditor, Judgement } from './auditor.ts';
import type { Grounds } from './grounds.ts';
import { amountsOf, lostPrices } from './lost-prices.ts';
import type { Said } from './said.ts';

export interface AskedFacts {
  /** What the owner is asked to save, by the keys of the facts, as far as other orders have to leave it alone. */
  factsToSave: Record<string, string>;
  /** What the owner reads of the claims that no fact backs, and of the facts to save. */
  questions: readonly string[];
}

/** The claims of one kind that the facts don't back, with all that tells what would settle them. */
export interface Doubts<Claim extends Said, Saved extends { factKey: string }> {
  doubted: ReadonlyMap<Claim, Judgement>;
  /** All claims of the work, and those that its pages made before. */
  said: readonly Claim[];
  stood: readonly Claim[];
  auditor: Auditor<Claim, Saved>;
  grounds: Grounds;
}

/**
 * Asks for what would settle doubts, each kind in its own way. Who says what a fact said when the work was ordered is only
 * late.
 */
export function askForFacts<Claim extends Said, Saved extends { factKey: string; text?: string }>(
  doubts: Doubts<Claim, Saved>,
  ask: (open: Doubts<Claim, Saved>) => AskedFacts,
): AskedFacts {
  const savedThen = doubts.auditor.savedIn(doubts.grounds.factsThen ?? {});
  const changed = new Set<string>();
  const open = new Map<Claim, Judgement>();
  for (const [claim, judgement] of doubts.doubted) {
    const key = changedFact(claim, judgement, savedThen, doubts);
    if (key === null) open.set(claim, judgement);
    else changed.add(key);
  }
  const { factsToSave, questions } = ask({ ...doubts, doubted: open });
  const late = Array.from(
    changed,
    (key) =>
      `The fact “${key}” has changed since this Work Order was made. Have the work brought up to date.`,
  );
  return { factsToSave, questions: [...late, ...questions] };
}

/** The fact that backed a claim when the work was ordered, and has changed since. */
function changedFact<Claim extends Said, Saved extends { factKey: string; text?: string }>(
  claim: Claim,
  { status, fact, matchedFactKey }: Judgement,
  savedThen: Saved[],
  { auditor, grounds: { facts, factsThen = {} }, said, stood }: Doubts<Claim, Saved>,
): string | null {
  const { status: statusThen, matchedFactKey: key } = auditor.judge(claim, savedThen);
  if (statusThen !== 'verified' || key === null) return null;
  const textsThen = savedThen.flatMap(({ factKey, text }) => (factKey === matchedFactKey ? text : []));
  // Of a list, only another price may have changed.
  const hasChanged = textsThen.length > 0 && !textsThen.includes(fact?.text);
  if (status === 'mismatch' && hasChanged) return matchedFactKey;
  const spokeOfIt = savedThen.some((each) => each.factKey === key && auditor.speaksOf?.(claim, each));
  if (!spokeOfIt || !lostPrices(factsThen, facts)(key, claim.extracted)) return null;
  // The owner may have changed it for this very work, which then says the new price itself.
  const changed = amountsOf(facts, key).difference(amountsOf(factsThen, key));
  const stoodThen = new Set(stood.map(({ value }) => value));
  return said.some(({ value }) => changed.has(value) && !stoodThen.has(value)) ? null : key;
}
