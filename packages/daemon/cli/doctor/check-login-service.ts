import { isDefaultDataDir } from '#engine/daemon/log-paths.ts';
import { loginServiceProgram } from '#engine/daemon/login-service/login-service-switch.ts';
import { defaultDataDir } from '#engine/storage/data-dir.ts';
import { CLI_NAME } from '#shared/brand.ts';
import { loginService, ownProgram } from '../login-service.ts';
import { type Diagnosis, found } from './diagnosis.ts';

export async function checkLoginService(): Promise<Diagnosis> {
  if (!isDefaultDataDir(defaultDataDir())) {
    return found('note', 'It starts only the service of your own data directory, not of this one.');
  }
  const manager = loginService();
  const { enabled, reason } = await manager.status();
  if (reason !== null) return found('note', reason);
  if (enabled && manager.isOutdated?.(loginServiceProgram(ownProgram()))) {
    return found(
      'problem',
      'It starts another program than this one, perhaps one that has been moved.',
      `\`${CLI_NAME} service enable\` has it start this one.`,
    );
  }
  if (enabled) return found('ok', 'The service starts when you log in.');
  return found('note', `Off. \`${CLI_NAME} service enable\` has the service start when you log in.`);
}
