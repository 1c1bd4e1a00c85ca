/** The hints that a tool which only reads gives to agents. */
export const READ = { readOnlyHint: true, destructiveHint: false, idempotentHint: true } as const;
