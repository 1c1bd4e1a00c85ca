import { parseJson } from '#shared/parse-json.ts';

export type Scripts = Readonly<Record<string, string>>;

/** Programs that fetch another program and run it. */
const FETCHES_TOOL =
  /\b(?:npx|bunx|pnpx|uvx|curl|wget|pipx run|(?:npm|pnpm|yarn|bun) (?:dlx|exec|create|init|x))\b/;
const PACKAGE_MANAGERS = ['npm', 'pnpm', 'yarn', 'bun'];
const PROGRAM = /^\.\/|\.(?:[cm]?[jt]s|sh|py|rb|php)$/;

export function scriptsIn(packageJson: string | null): Scripts {
  const { scripts } = (parseJson(packageJson ?? 'null') ?? {}) as { scripts?: Record<string, unknown> };
  return Object.fromEntries(
    Object.entries(scripts ?? {}).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  );
}

/** What runs a script, with what belongs before and after it. */
export function commandLineOf(scripts: Scripts, name: string): string {
  return commandsOf(scripts, name)
    .map((command) => `(${command})`)
    .join(' && ');
}

function commandsOf(scripts: Scripts, name: string): string[] {
  return [`pre${name}`, name, `post${name}`].flatMap((each) => scripts[each] ?? []);
}

/** Everything that a script runs, also through other scripts. */
export function allCommandsOf(scripts: Scripts, name: string, seen = new Set<string>()): string[] {
  if (seen.has(name)) return [];
  seen.add(name);
  const commands = commandsOf(scripts, name);
  const called = Object.keys(scripts).filter((each) => wordsOf(commands).includes(each));
  return [...commands, ...called.flatMap((each) => allCommandsOf(scripts, each, seen))];
}

export function fetchesTool(scripts: Scripts, name: string): boolean {
  return allCommandsOf(scripts, name).some((command) => FETCHES_TOOL.test(command));
}

/** The package managers that a script calls, for the most part to run another script. */
export function packageManagersOf(scripts: Scripts, name: string): string[] {
  const words = wordsOf(allCommandsOf(scripts, name));
  return PACKAGE_MANAGERS.filter((program) => words.includes(program));
}

/** What may be programs of the repository's own that a script runs. */
export function programsOf(scripts: Scripts, name: string): string[] {
  return [...new Set(wordsOf(allCommandsOf(scripts, name)).filter((word) => PROGRAM.test(word)))];
}

function wordsOf(commands: string[]): string[] {
  return commands.flatMap((command) => command.split(/[\s"'`;&|()<>=]+/)).filter(Boolean);
}
