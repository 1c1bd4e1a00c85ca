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
  const added = [...doubted].flatMap(([place, { matchedFactKey }]) => {
    const known = [...recorded(matchedFactKey, grounds), ...answers.asked];
    return answers.take([place], known) ? [] : place;
  });
  const names = new Set(added.map(({ extracted }) => extracted));
  answers.take(added, [[answers.freeKey(), [...names].join(', ')]]);
  return {
    factsToSave: answers.factsToSave(),
    questions: Array.from(doubted, (doubt) => answers.question(...doubt)),
  };
}
