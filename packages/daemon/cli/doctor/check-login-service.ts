import { CLI_NAME } from '#shared/brand.ts';
import { loginService } from '../login-service.ts';
import { type Finding, found } from './finding.ts';

export async function checkLoginService(): Promise<Finding> {
  const { enabled, reason } = await loginService().status();
  if (reason !== null) return found('note', reason);
  if (enabled) return found('ok', 'The service starts when you log in.');
  return found('note', `Off. \`${CLI_NAME} service enable\` has the service start when you log in.`);
}
