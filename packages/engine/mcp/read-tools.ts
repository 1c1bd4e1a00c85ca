import { DAEMON_METHODS } from '#shared/daemon-registry/daemon-methods.ts';

/** The hints that a tool which only reads gives to agents. */
export const READ = { readOnlyHint: true, destructiveHint: false, idempotentHint: true } as const;

/** The tools through which agents read and change nothing. A token's first successful call of one is its first read. */
export const READ_TOOLS: readonly string[] = [
  ...new Set(Object.values(DAEMON_METHODS).flatMap(({ flags, tools }) => (flags.readOnly ? tools : []))),
];
