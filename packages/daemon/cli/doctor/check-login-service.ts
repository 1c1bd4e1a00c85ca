import { CLI_NAME } from '#shared/brand.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { loginService } from '../login-service.ts';
import { type Finding, finding } from './finding.ts';

export async function checkLoginService(): Promise<Finding> {
  const about = 'Login service';
  try {
    const { enabled, reason } = await loginService().status();
    if (reason !== null) return finding('note', about, reason);
    if (enabled) return finding('ok', about, 'The service starts when you log in.');
    return finding(
      'note',
      about,
      `Off. \`${CLI_NAME} service enable\` has the service start when you log in.`,
    );
  } catch (error) {
    return finding('note', about, plainErrorMessage(error));
  }
}
