import type { ServiceStatusReport } from '#engine/daemon/login-service/service-manager.ts';
import { columns } from './columns.ts';
import { command } from './command.ts';
import { loginService } from './login-service.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption } from './workspace-options.ts';

export default command({
  options: jsonOption,
  async run(values) {
    printAnswer(await loginService().status(), values, loginServiceInWords);
  },
});

export function loginServiceInWords({ reason, enabled, entries }: ServiceStatusReport): string {
  if (reason !== null) return reason;
  const state = enabled
    ? 'The service starts when you log in.'
    : 'The service does not start when you log in.';
  return `${state}\n\n${columns(entries.map(({ name, state, path }) => [name, state, path ?? '']))}`;
}
