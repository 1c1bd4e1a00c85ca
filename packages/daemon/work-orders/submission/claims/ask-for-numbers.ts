import { Answers, recorded } from './answers.ts';
import type { AskedFacts, Doubts } from './ask-for-facts.ts';
import { correction } from './correction.ts';
import { isSame, type NumberClaim, type Statement } from './number-auditor.ts';
import type { NumberKind } from './number-kinds.ts';

type NumberDoubts = Doubts<NumberClaim, Statement>;
type NumberAnswers = Answers<NumberClaim, Statement>;

/**
 * Asks for each new number in a fact of its own. Where it contradicts a saved one, the owner reads two ways out: both may be
 * right, as a branch has its own phone, or the new number has taken the saved one's place.
 */
export function askForNumbers(kind: NumberKind) {
  return (doubts: NumberDoubts): AskedFacts => {
    const added = answersTo(doubts);
    const corrected = correctedBy(doubts, kind);
    const questions = Array.from(doubts.doubted, ([claim, judgement]) => {
      if (judgement.status !== 'mismatch') return added.question(claim, judgement);
      const key = added.keys.get(claim);
      const when = key ? 'only the work is' : 'the work is';
      return [
        key ? added.toSave('both are', key) : [],
        corrected.keysOf(claim).map((each) => corrected.answers.toSave(when, each)),
      ].flat();
    });
    return { factsToSave: added.factsToSave(), questions: questions.flat() };
  };
}

function answersTo({ doubted, auditor, grounds }: NumberDoubts): NumberAnswers {
  const [shared, own] = [true, false].map((mayShare) => {
    const answers: NumberAnswers = new Answers(auditor, grounds);
    for (const [claim, { status, matchedFactKey }] of doubted)
      answers.take(claim, [
        ...(status === 'mismatch' ? [] : recorded(matchedFactKey, grounds)),
        ...(mayShare ? answers.asked : []),
        ...auditor.wordings(claim).map((words) => [answers.freeKey(), words] as const),
      ]);
    return answers;
  }) as [NumberAnswers, NumberAnswers];
  // Another order may ask for one of two numbers in words that speak of both.
  return own.keys.size > shared.keys.size ? own : shared;
}

/** Puts each contradicting number into all facts that have the saved one. What the work still says had better stay. */
function correctedBy({ doubted, said, auditor, grounds }: NumberDoubts, { category, stated }: NumberKind) {
  const answers: NumberAnswers = new Answers(auditor, grounds);
  const keys = new Map<NumberClaim, Set<string>>();
  for (const [claim, { status, fact }] of doubted) {
    if (status !== 'mismatch' || said.some(({ value }) => isSame(value, fact!.value))) continue;
    const written = asPeopleWrite(claim, said);
    const correctNext = () =>
      auditor.savedIn(answers.facts).find((saved) => {
        // Many things are under warranty for as long.
        const isMeant =
          category === 'warranty' ? saved.text === fact!.text : isSame(saved.value, fact!.value);
        const [number] = isMeant ? stated({ ...saved.fact, text: written }) : [];
        const words = number && withLettersOf(saved, number.extracted);
        return words !== undefined && answers.take(claim, correction(saved, words, answers.facts));
      });
    const ofClaim = new Set<string>();
    for (let saved = correctNext(); saved; saved = correctNext()) ofClaim.add(saved.factKey);
    keys.set(claim, ofClaim);
  }
  return { answers, keysOf: (claim: NumberClaim) => [...(keys.get(claim) ?? [])] };
}

/** Links and data have a phone number as "+61491570156". */
function asPeopleWrite({ value, extracted }: NumberClaim, said: readonly NumberClaim[]): string {
  const copies = said.filter((each) => each.value === value).map((each) => each.extracted);
  return copies.find((each) => !each.startsWith('+')) ?? extracted;
}

const LETTERS = /^[A-Z]+[ -]?(?=\d)/;

/** Of the licence "MARN 1573064", a page may have the digits alone. */
function withLettersOf({ phrase }: Statement, number: string): string {
  const [letters] = LETTERS.exec(phrase.extracted) ?? [];
  return letters ? `${letters}${number.replace(LETTERS, '')}` : number;
}
