import { withOwnCommand } from '#engine/install/own-command.ts';
import { forTerminal } from '../log/for-terminal.ts';

/** Prints an answer in words, or whole for a script. */
export function printAnswer<Answer>(
  answer: Answer,
  { json }: { json?: boolean | undefined },
  inWords: (answer: Answer) => string,
): void {
  console.log(json ? JSON.stringify(answer, null, 2) : forTerminal(withOwnCommand(inWords(answer))));
}
