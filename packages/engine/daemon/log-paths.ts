import { homedir } from 'node:os';
import { isAbsolute, join, resolve } from 'node:path';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import { defaultDataDir, standardDataDir } from '../storage/data-dir.ts';

/** The service's own log. */
export const DAEMON_LOG_FILENAME = 'serve.log';
/** What a service that the application started printed, also before it had its own log open. */
export const DAEMON_CONSOLE_LOG_FILENAME = 'serve-console.log';

export function defaultStateDir(
  env: NodeJS.ProcessEnv = process.env,
  platform: string = process.platform,
  homeDir: string = homedir(),
): string {
  if (platform === 'darwin') return join(homeDir, 'Library/Logs', PRODUCT_SLUG);
  if (platform === 'win32') {
    return join(env.LOCALAPPDATA?.trim() || join(homeDir, 'AppData/Local'), PRODUCT_SLUG, 'logs');
  }
  const stateHome = env.XDG_STATE_HOME?.trim() ?? '';
  return join(isAbsolute(stateHome) ? stateHome : join(homeDir, '.local/state'), PRODUCT_SLUG);
}

/**
 * Whether this is the user's own data directory. The one that a development checkout was pointed at is not: it has
 * neither the login service nor the logs of the real one.
 */
export function isDefaultDataDir(dataDir: string): boolean {
  return resolve(dataDir) === standardDataDir();
}

export function logDirFor(dataDir: string = defaultDataDir(), env?: NodeJS.ProcessEnv): string {
  return isDefaultDataDir(dataDir) ? defaultStateDir(env) : join(resolve(dataDir), 'logs');
}

export function logPathFor(dataDir?: string, env?: NodeJS.ProcessEnv): string {
  return join(logDirFor(dataDir, env), DAEMON_LOG_FILENAME);
}

export function consoleLogPathFor(dataDir?: string, env?: NodeJS.ProcessEnv): string {
  return join(logDirFor(dataDir, env), DAEMON_CONSOLE_LOG_FILENAME);
}
