import type { CommandResult, CommandRunner } from '#engine/daemon/login-service/command-runner.ts';

/** Records the commands it is given, and answers each as the stand-in for the operating system's tools does. */
export function recordedRunner(answer: (program: string, args: string[]) => Partial<CommandResult>): {
  runner: CommandRunner;
  commands: string[];
} {
  const commands: string[] = [];
  return {
    commands,
    runner: async (program, args) => {
      commands.push([program, ...args].join(' '));
      return { code: 0, stdout: '', stderr: '', ...answer(program, args) };
    },
  };
}
