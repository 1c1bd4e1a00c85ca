import { withOwnCommand } from '#engine/install/own-command.ts';

/** Prints an answer in words, or whole for a script. */
export function printAnswer<Answer>(
  answer: Answer,
  { json }: { json?: boolean | undefined },
  inWords: (answer: Answer) => string,
): void {
  // A name from the workspace must not be able to steer the terminal.
  console.log(
    json ? JSON.stringify(answer, null, 2) : withOwnCommand(inWords(answer)).replace(/[\p{Cc}--\n]/gv, ''),
  );
}
