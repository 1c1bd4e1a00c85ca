/*
 * Builds candidate answers for each doubted place in turn and hands them to one shared `Answers`,
 * so that a later place can lengthen a list which an earlier one began.
 */
import { Answers, recorded } from './answers.ts';
import type { AskedFacts, Doubts } from './ask-for-facts.ts';
import type { Said } from './said.ts';

/** Asks for all new places in one fact: “Subiaco, Leederville”. */
export function askForSuburbs<Saved extends { factKey: string }>({
  doubted,
  auditor,
  grounds,
}: Doubts<Said, Saved>): AskedFacts {
  const answers = new Answers(auditor, grounds);
  for (const [place, { matchedFactKey }] of doubted) {
    const name = place.extracted;
    // With “Subiaco” already added under a key, “Leederville” offers the same key again with
    // “Subiaco, Leederville”.
    const longer = answers.added().map(([key, names]) => [key, `${names}, ${name}`] as const);
    answers.take(place, [
      ...recorded(matchedFactKey, grounds),
      ...answers.asked,
      ...longer,
      [answers.freeKey(), name],
    ]);
  }
  return {
    factsToSave: answers.factsToSave(),
    questions: Array.from(doubted, (doubt) => answers.question(...doubt)),
  };
}
