import { existsSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { GitFailure, type GitProblem } from './git-failure.ts';
import { type Asking, askGit, type GitPlace } from './git-process.ts';
import {
  type GitSettings,
  NO_ORIGIN,
  originIn,
  readSettings,
  type SettingsOfRepository,
  settingsFile,
  valuesOf,
} from './git-settings.ts';
import { openRemote } from './open-repository.ts';
import type { SiteCode } from './site-code.ts';

/** How the owner reaches other computers and logs in there. */
const OWNERS = /^(?:credential|http|protocol|ssh|safe)\.|^core\.(?:sshcommand|askpass|gitproxy)$/;
/** What a repository may say about that itself, and which can name a program. */
const OWN_WAY =
  /^(?:credential|http|ssh)\.|^core\.(?:sshcommand|askpass|gitproxy)$|^remote\.origin\.(?:vcs|proxy|uploadpack|receivepack)$/;
/** A host that gives nothing any more is not waited for. */
const STALLED: GitSettings = [
  ['http.lowSpeedLimit', '1'],
  ['http.lowSpeedTime', '60'],
];
/** No window opens on the owner's desk that asks for a password. */
const ASKS_NOBODY = { GIT_ASKPASS: '', SSH_ASKPASS_REQUIRE: 'never', GCM_INTERACTIVE: 'never' };

/**
 * What git answers in the mirror of a site's repository, where "origin" is the one that this came from. Of its settings only
 * the address counts. How to log in comes from the owner's, since that can be a program. Null where there is no "origin".
 */
export async function askOrigin(
  mirror: GitPlace,
  code: SiteCode,
  what: keyof Addresses,
  args: readonly string[],
  asking?: Asking,
): Promise<string | null> {
  const settings = await readSettings(code);
  const address = trustedAddresses(settings, code)?.[what];
  if (address === undefined) return null;
  using opened = new DisposableStack();
  const url = await reach(code, address, opened).catch((error) => {
    throw ofRemote(error, OF_FOLDER);
  });
  const folder = opened.adopt(mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-git-`)), (path) =>
    rmSync(path, { recursive: true, force: true }),
  );
  const file = join(folder, 'settings');
  const logins = settings.owner.filter(([name]) => OWNERS.test(name));
  writeFileSync(file, settingsFile([...STALLED, ...logins, ['remote.origin.url', url]]), { mode: 0o600 });
  const env = {
    ...mirror.env,
    GIT_CONFIG_GLOBAL: file,
    GIT_ALLOW_PROTOCOL: 'file:git:http:https:ssh',
    // What agents hand in is fetched at any hour. The owner waits for what is pushed.
    ...(what === 'fetch' && ASKS_NOBODY),
  };
  try {
    return await askGit({ ...mirror, env }, args, asking);
  } catch (error) {
    if (!(error instanceof GitFailure) || error.reason === 'git_missing') throw error;
    if (settings.repository.some(([name]) => OWN_WAY.test(name))) throw needsOwnWay();
    throw ofRemote(error, OF_HOST);
  }
}

type Reasons = Partial<Record<GitProblem, GitProblem>>;

/** What git says of any folder, where it speaks of the one that is pushed to. */
const OF_FOLDER: Reasons = {
  git_too_slow: 'remote_silent',
  folder_of_another_user: 'remote_of_another_user',
  repository_gone: 'remote_unreadable',
  no_repository: 'remote_unreadable',
  repository_unreadable: 'remote_unreadable',
};
/** Nothing on this computer helps against what the git of another one says. */
const OF_HOST: Reasons = {
  ...OF_FOLDER,
  folder_of_another_user: 'remote_unreadable',
  git_outdated: 'remote_unreadable',
};

function ofRemote(error: unknown, reasons: Reasons): unknown {
  if (!(error instanceof GitFailure)) return error;
  const reason = reasons[error.reason];
  return reason ? new GitFailure(reason, error.said) : error;
}

/** Where the repository came from; null when it says nothing. Throws where nothing may be fetched or pushed. */
export async function remoteAddress(code: SiteCode): Promise<string | null> {
  return trustedAddresses(await readSettings(code), code)?.fetch ?? null;
}

function trustedAddresses(settings: SettingsOfRepository, { origin }: SiteCode): Addresses | null {
  const addresses = addressesOf(settings);
  // An agent can take it away too, and with it what tells that a branch has moved.
  if (originIn(settings) !== (origin ?? NO_ORIGIN)) throw originChanged();
  for (const address of Object.values(addresses ?? {})) assertNoProgram(address);
  return addresses;
}

/** The folders that a repository is fetched from and pushed to, if any. */
export function remoteFolders(code: Pick<SiteCode, 'path'>, settings: SettingsOfRepository): string[] {
  return Object.values(addressesOf(settings) ?? {}).flatMap((address) => folderOf(code, address) ?? []);
}

interface Addresses {
  fetch: string;
  push: string;
}

/** Where a repository fetches from and pushes to. What the owner may write in short (`insteadOf`) is written out, as git does. */
function addressesOf({ repository, owner }: SettingsOfRepository): Addresses | null {
  const written = valuesOf(repository, 'remote.origin.url')[0];
  if (written === undefined) return null;
  // Git would show the owner another address than the one that is used.
  if (repository.some(([name]) => name.startsWith('url.'))) throw needsOwnWay();
  const whole = (address: string, key: string): string | null => {
    const [longest] = owner
      .flatMap(([name, start]) => {
        const base = name.startsWith('url.') && name.endsWith(`.${key}`) && name.slice(4, -key.length - 1);
        return base && start && address.startsWith(start) ? [{ base, start }] : [];
      })
      .sort((a, b) => b.start.length - a.start.length);
    return longest ? longest.base + address.slice(longest.start.length) : null;
  };
  const fetch = whole(written, 'insteadof') ?? written;
  const push = valuesOf(repository, 'remote.origin.pushurl')[0];
  return {
    fetch,
    push: push ? (whole(push, 'insteadof') ?? push) : (whole(written, 'pushinsteadof') ?? fetch),
  };
}

/**
 * Where git finds what an address leads to. A remote in a folder has settings and hooks like any other, and git would run
 * them here, so another folder stands for it as long as it is opened.
 */
async function reach(code: SiteCode, address: string, opened: DisposableStack): Promise<string> {
  const whole = folderOf(code, address);
  if (whole === null) return address;
  const path = [whole, `${whole}.git`].find((each) => existsSync(each));
  if (path === undefined) throw new GitFailure('remote_gone');
  const isFile = !statSync(path).isDirectory();
  // A whole repository in one file, which can only be read.
  if (isFile && basename(path) !== '.git') return path;
  return opened.use(await openRemote(isFile ? dirname(path) : path)).place.folder;
}

/** The folder that an address names, if any. It is told from an SSH address in short, "host:path", as git does. */
function folderOf({ path }: Pick<SiteCode, 'path'>, address: string): string | null {
  if (/^file:/i.test(address)) return fileURLToPath(address);
  const isPath = !/^[^/]*:/.test(address) || (process.platform === 'win32' && /^[a-z]:/i.test(address));
  return isPath ? resolve(path, address.replace(/^~(?=\/|$)/, homedir())) : null;
}

/** Git takes "ext::" and the like for the name of a program that reaches the remote. */
function assertNoProgram(address: string): void {
  if (!/^[a-z\d+.-]*::/i.test(address)) return;
  throw new AppError(
    'conflict',
    "The address that the site's repository gives for its remote runs a program, so it is not used.",
    { reason: 'remote_is_program' },
    'Set the address of "origin" to one that starts with https or ssh, or to a folder.',
  );
}

function originChanged(): AppError {
  return new AppError(
    'conflict',
    'The "origin" of the site\'s repository is not what it was when the site got its code folder, or may not be used, so nothing is fetched from it or pushed to it.',
    { reason: 'origin_changed' },
    'If `git remote -v` shows the right addresses, take the code folder out of the site\'s settings, save, and choose it again. An "origin" that lies in a site\'s code folder is never used: `git remote remove origin` takes it away.',
  );
}

function needsOwnWay(): AppError {
  return new AppError(
    'provider_unavailable',
    "The place that the site's repository is pushed to did not let the service in. The repository has settings of its own for that, which are not used: they can run any program.",
    { reason: 'remote_needs_own_login' },
    "Move them to the user account's own git settings, with `git config --global`.",
  );
}
