import { parseArgs } from 'node:util';
import { withOwnCommand } from '#engine/install/own-command.ts';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import packageJson from '../../../package.json' with { type: 'json' };
import { forTerminal } from '../log/for-terminal.ts';
import { type Command, type OptionValues, UsageError } from './command.ts';
import { type CommandEntry, commands } from './commands.ts';
import { commandHelp, overview } from './help.ts';

/** Runs the command that the arguments name. Ends with 0 when it was done, 1 when not, 2 when it wasn't understood. */
export async function runCommandLine(args: string[]): Promise<void> {
  surviveLostOutput();
  try {
    await run(args);
  } catch (error) {
    const { message, next } = toPlainAppError(error).toEnvelope().error;
    console.error(forTerminal(withOwnCommand(message)));
    if (next) console.error(forTerminal(withOwnCommand(next)));
    process.exitCode = error instanceof UsageError ? 2 : 1;
  }
}

/** Whoever reads along may have seen enough, as `head` has. That ends no service, and is no failure. */
function surviveLostOutput(): void {
  process.stderr.on('error', () => {});
  process.stdout.on('error', (error: NodeJS.ErrnoException) => {
    if (error.code === 'EPIPE') return;
    console.error(`Not everything could be printed. ${toPlainAppError(error).message}`);
    process.exitCode = 1;
  });
}

async function run(args: string[]): Promise<void> {
  const entry = commands.find(({ name }) => startsWith(args, name.split(' ')));
  if (entry) return runCommand(entry, args.slice(entry.name.split(' ').length));
  const [first] = args;
  if (first === '--version') return console.log(`${PRODUCT_NAME} ${packageJson.version}`);
  const group = commands.filter(({ name }) => name.startsWith(`${first} `));
  const asksForHelp = args
    .slice(group.length > 0 ? 1 : 0)
    .every((arg) => ['--help', '-h', 'help'].includes(arg));
  if (asksForHelp) return console.log(withOwnCommand(overview(group.length > 0 ? group : commands)));
  throw new UsageError(
    `"${args.slice(0, group.length > 0 ? 2 : 1).join(' ')}" is not a command.`,
    `\`${CLI_NAME} --help\` lists the commands.`,
  );
}

async function runCommand(entry: CommandEntry, args: string[]): Promise<void> {
  const { default: command } = await entry.load();
  const { values, positionals } = parse(entry, command, args);
  if (values.help) return console.log(withOwnCommand(commandHelp(entry, command)));
  if (positionals.length !== (command.operands?.length ?? 0)) {
    const expected = command.operands?.join(' and ') ?? 'nothing';
    throw new UsageError(`"${entry.name}" takes ${expected}.`, seeHelp(entry));
  }
  await command.run(values, positionals);
}

function parse(entry: CommandEntry, { options }: Command, args: string[]) {
  const known = Object.entries(options).map(([name, { type }]) => [name, { type }] as const);
  let parsed: { values: OptionValues<Command['options']>; positionals: string[] };
  try {
    const { values, positionals } = parseArgs({
      args,
      options: { ...Object.fromEntries(known), help: { type: 'boolean', short: 'h' } },
      allowPositionals: true,
    });
    parsed = { values: values as OptionValues<Command['options']>, positionals };
  } catch (error) {
    // What follows the first sentence is about the notation.
    const [message] = (error as Error).message.split(/\.\s/, 1);
    throw new UsageError(`${message}.`, seeHelp(entry));
  }
  // A variable that is not set gives an empty text, and the command would do without the option.
  const [empty] = Object.entries(parsed.values).find(([, value]) => value === '') ?? [];
  if (empty) throw new UsageError(`--${empty} was given nothing.`, seeHelp(entry));
  return parsed;
}

function startsWith(args: string[], words: string[]): boolean {
  return words.every((word, index) => args[index] === word);
}

function seeHelp({ name }: CommandEntry): string {
  return `\`${CLI_NAME} ${name} --help\` tells how it is used.`;
}
