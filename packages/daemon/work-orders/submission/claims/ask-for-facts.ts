import type { Auditor, Judgement } from './auditor.ts';
import type { Grounds } from './grounds.ts';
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
  const { auditor, grounds } = doubts;
  const savedThen = auditor.savedIn(grounds.factsThen ?? {});
  const isLate = ([claim, { status, fact, matchedFactKey: key }]: readonly [Claim, Judgement]) => {
    const textsThen = savedThen.flatMap(({ factKey, text }) => (factKey === key ? text : []));
    // Of a list, only another price may have changed.
    const hasChanged = textsThen.length > 0 && !textsThen.includes(fact?.text);
    return status === 'mismatch' && hasChanged && auditor.judge(claim, savedThen).status === 'verified';
  };
  const { late = [], open = [] } = Object.groupBy(doubts.doubted, (doubt) =>
    isLate(doubt) ? 'late' : 'open',
  );
  const { factsToSave, questions } = ask({ ...doubts, doubted: new Map(open) });
  const changed = late.map(
    ([, { matchedFactKey }]) =>
      `The fact “${matchedFactKey}” has changed since this Work Order was made. Have the work brought up to date.`,
  );
  return { factsToSave, questions: [...changed, ...questions] };
}
