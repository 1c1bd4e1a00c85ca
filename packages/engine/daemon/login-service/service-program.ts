import { ServiceChangeError } from './service-change.ts';

/** How a login service starts the command-line program. */
export interface ServiceProgram {
  /** One command line, read by systemd: see `systemdCommand`. */
  command: string;
  /**
   * The absolute paths of the script runtime and of the program's entry script, for the other managers. Empty when
   * this build has none.
   */
  argv: string[];
}

/** Joins a program and its arguments into a command line that systemd splits into the same words. */
export function systemdCommand([program = '', ...args]: string[]): string {
  // systemd itself starts no program whose path holds a quotation mark or a backslash.
  if (/['"\\]/.test(program)) return systemdCommand(['/usr/bin/env', program, ...args]);
  // Only in arguments does a dollar sign begin a variable.
  return [program, ...args.map((word) => word.replaceAll('$', '$$$$'))]
    .map((word) => word.replaceAll('%', '%%').replace(/["\\]/g, '\\$&'))
    .map((word) => (/[\s'"\\]/.test(word) ? `"${word}"` : word))
    .join(' ');
}

/** The program's absolute paths. Throws when this build has none for `definition` to name. */
export function requireProgramPaths({ argv }: ServiceProgram, definition: string): string[] {
  if (argv.length > 0 && argv.every((path) => path !== '')) return argv;
  throw new ServiceChangeError(`The ${definition} needs the absolute Node.js and CLI paths.`);
}
