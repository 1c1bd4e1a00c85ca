import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';

/** What any program needs to run at all. */
const ALWAYS = ['PATH', 'LANG', 'LC_ALL', 'TZ', 'SystemRoot', 'ComSpec', 'PATHEXT'];

const SECRET =
  /TOKEN|SECRET|PASS|KEY|CREDENTIAL|AUTH|PRIVATE|COOKIE|SESSION|SIGNATURE|CONNECTION|WEBHOOK|DSN|_PAT$|(?:DATABASE|DB|POSTGRES|MONGO|REDIS|MYSQL).*_UR[IL]$/i;

/** Whether a variable's name suggests that nobody else may know its value. */
export function looksSecret(name: string): boolean {
  return SECRET.test(name);
}

/** What a build sees of this computer's environment: what the owner chose, and nothing that looks like a secret. */
export function buildEnvironment(
  allowed: readonly string[],
  home: string,
  packagePrograms: readonly string[],
): Record<string, string> {
  const names = [...ALWAYS, ...allowed.filter((name) => !looksSecret(name))];
  const passed = names.flatMap((name) =>
    process.env[name] === undefined ? [] : [[name, process.env[name]]],
  );
  return {
    ...Object.fromEntries(passed),
    PATH: [...packagePrograms, ...programFolders()].join(delimiter),
    HOME: home,
    USERPROFILE: home,
    TMPDIR: home,
    COREPACK_HOME: corepackFolder(),
    // The repository's own settings could have every script do nothing.
    ...(process.platform !== 'win32' && { npm_config_script_shell: '/bin/sh' }),
    npm_config_ignore_scripts: 'false',
    npm_config_update_notifier: 'false',
  };
}

/**
 * Where a build finds programs. Npm puts those of our own packages first when it starts the service, and packages of the
 * site may be compiled for the owner's Node.js. Ours serves where there is no other.
 */
export function programFolders(): string[] {
  const inherited = (process.env.PATH ?? '').split(delimiter);
  const owners = inherited.filter((folder) => folder !== '' && !/[/\\]node_modules[/\\]\.bin$/.test(folder));
  return [...owners, dirname(process.execPath)];
}

export function isInstalled(program: string): boolean {
  const names = process.platform === 'win32' ? [`${program}.cmd`, `${program}.exe`] : [program];
  return programFolders().some((folder) => names.some((name) => existsSync(join(folder, name))));
}

/** Where Corepack keeps the pnpm and Yarn that it has fetched. In a new home folder it would look for them in vain. */
export function corepackFolder(): string {
  const { COREPACK_HOME, XDG_CACHE_HOME, LOCALAPPDATA } = process.env;
  return COREPACK_HOME ?? join(XDG_CACHE_HOME ?? LOCALAPPDATA ?? join(homedir(), '.cache'), 'node/corepack');
}
