import { AppError } from '#shared/errors/app-error.ts';

/** One command of the program, and all that its help tells. */
export interface Command<Options extends CommandOptions = CommandOptions> {
  /** What has to follow the command's name, as the help shows it. */
  operands?: readonly string[];
  options: Options;
  /** What it throws is told in plain words, and ends the program with 1. */
  run(values: OptionValues<Options>, operands: string[]): Promise<void>;
}

export type CommandOptions = Readonly<Record<string, CommandOption>>;

export interface CommandOption {
  type: 'string' | 'boolean';
  /** Stands for the value in the help. */
  value?: string;
  help: string;
}

export type OptionValues<Options extends CommandOptions> = {
  [Name in keyof Options]?: (Options[Name]['type'] extends 'boolean' ? boolean : string) | undefined;
};

export function command<const Options extends CommandOptions>(given: Command<Options>): Command<Options> {
  return given;
}

/** The command was not understood. Ends the program with 2. */
export class UsageError extends AppError {
  constructor(message: string, next?: string) {
    super('invalid_input', message, {}, next);
  }
}

/** The value of an option that takes a whole number, or undefined when it was left out. */
export function wholeNumber(
  name: string,
  value: string | undefined,
  [least, most]: [number, number],
): number | undefined {
  if (value === undefined) return undefined;
  const number = /^\d+$/.test(value) ? Number(value) : Number.NaN;
  if (number >= least && number <= most) return number;
  throw new UsageError(`--${name} takes a whole number from ${least} to ${most}.`);
}
