import { CLI_NAME } from '#shared/brand.ts';
import { columns } from './columns.ts';
import type { Command } from './command.ts';
import type { CommandEntry } from './commands.ts';

export function overview(commands: readonly CommandEntry[]): string {
  const list = columns(commands.map(({ name, summary }) => [`  ${name}`, summary]));
  return `Usage: ${CLI_NAME} <command> [options]\n\n${list}\n\nEach command tells more with --help.`;
}

export function commandHelp({ name, summary }: CommandEntry, { operands = [], options }: Command): string {
  const usage = [CLI_NAME, name, ...operands, '[options]'].join(' ');
  const list = Object.entries(options).map(([option, { value, help }]) => [
    `  --${option}${value ? ` <${value}>` : ''}`,
    help,
  ]);
  return `Usage: ${usage}\n\n${summary}.\n\n${columns([...list, ['  --help', 'Show this']])}`;
}
