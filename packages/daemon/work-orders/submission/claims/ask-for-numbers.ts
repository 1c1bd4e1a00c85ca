import { Answers, recorded } from './answers.ts';
import type { AskedFacts, Doubts } from './ask-for-facts.ts';
import type { SavedFact } from './auditor.ts';
import { correction } from './correction.ts';
import { isSame, type NumberClaim, type Statement } from './number-auditor.ts';
import type { NumberKind } from './number-kinds.ts';

/**
 * Asks for each new number in a fact of its own. Where it contradicts a saved one, the owner reads two ways out: both may be
 * right, as a branch has its own phone, or the new number has taken the saved one's place.
 */
export function askForNumbers({ category, stated }: NumberKind) {
  return ({ doubted, said, auditor, grounds }: Doubts<NumberClaim, Statement>): AskedFacts => {
    const added = new Answers(auditor, grounds);
    const corrected = new Answers(auditor, grounds);
    /** The keys of all facts that have a number, with the new one in its place. */
    const correct = (claim: NumberClaim, { text, value }: SavedFact) =>
      auditor.savedIn(corrected.facts).flatMap((saved) => {
        // Many things are under warranty for as long.
        const isMeant = category === 'warranty' ? saved.text === text : isSame(saved.value, value);
        const [number] = isMeant ? stated({ ...saved.fact, text: claim.extracted }) : [];
        const answer = number ? correction(saved, number.extracted, corrected.facts) : [];
        return corrected.take([claim], answer) ? saved.factKey : [];
      });
    const questions = Array.from(doubted, ([claim, judgement]) => {
      const { status, matchedFactKey, fact } = judgement;
      const isChange = status === 'mismatch';
      added.take(
        [claim],
        [
          ...(isChange ? [] : recorded(matchedFactKey, grounds)),
          ...added.asked,
          ...auditor.wordings(claim).map((words) => [added.freeKey(), words] as const),
        ],
      );
      if (!isChange) return added.question(claim, judgement);
      // What the work still says had better stay.
      const isKept = said.some(({ value }) => isSame(value, fact!.value));
      return [
        ...[added.keys.get(claim) ?? []].flat().map((key) => added.toSave('both are', key)),
        ...(isKept ? [] : correct(claim, fact!)).map((key) => corrected.toSave('only the work is', key)),
      ];
    });
    return { factsToSave: added.factsToSave(), questions: questions.flat() };
  };
}
