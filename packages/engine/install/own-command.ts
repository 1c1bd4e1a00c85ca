import { CLI_NAME } from '#shared/brand.ts';
import { installedBuild } from './install-manifest.ts';

/** What runs the command line here. A checkout has it by way of npm. */
export function ownCommand(): string {
  return installedBuild() ? CLI_NAME : `npm run --silent ${CLI_NAME} --`;
}

/** Our texts name the installed command. For whoever reads them here, they name the one that works here. */
export function withOwnCommand(text: string): string {
  return text.replaceAll(new RegExp(`(?<=\`|^Usage: )${CLI_NAME}(?= )`, 'g'), ownCommand());
}
