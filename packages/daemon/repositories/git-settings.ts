import { createHash } from 'node:crypto';
import { ALSO_BARE, asItIs, findGitFolder } from './git-folder.ts';
import { askGit } from './git-process.ts';
import type { SiteCode } from './site-code.ts';

/** Settings by their names as git writes them, in the order in which they count. */
export type GitSettings = readonly (readonly [name: string, value: string | null])[];

export interface SettingsOfRepository {
  /** The repository's own, which somebody else may have written. */
  repository: GitSettings;
  /** The owner's, with those that they keep for this repository or folder. */
  owner: GitSettings;
}

/**
 * Git runs no program to answer that. Of another user's repository, it would otherwise list none until the owner trusts it, as
 * if there was no "origin".
 */
const LIST_SETTINGS = [...ALSO_BARE, '-c', 'safe.directory=*', 'config', '--list', '--show-scope', '-z'];

export async function readSettings(
  { path }: Pick<SiteCode, 'path'>,
  longestMs?: number,
): Promise<SettingsOfRepository> {
  const settings = settingsIn(await askGit(asItIs(path), LIST_SETTINGS, { longestMs }));
  // Where git is too old for a repository, it lists none of its settings, as if there was no "origin".
  if (settings.repository.length === 0) await findGitFolder(path, longestMs);
  return settings;
}

function settingsIn(answer: string): SettingsOfRepository {
  const parts = answer.split('\0');
  const settings: { scope: string; setting: GitSettings[number] }[] = [];
  for (let index = 0; index + 1 < parts.length; index += 2) {
    const [name = '', ...value] = parts[index + 1]!.split('\n');
    settings.push({
      scope: parts[index]!,
      setting: [name, value.length > 0 ? value.join('\n') : null],
    });
  }
  const of = (...scopes: string[]) =>
    settings.filter(({ scope }) => scopes.includes(scope)).map(({ setting }) => setting);
  // Apple's git has a file of its own with the keychain's helper, and calls it unknown.
  return { repository: of('local', 'worktree'), owner: of('unknown', 'system', 'global') };
}

/** Where the repository itself says that it is fetched from and pushed to, told apart by a hash: it can hold a password. */
export function originIn({ repository }: SettingsOfRepository): string {
  const [url, pushUrl] = ['url', 'pushurl'].map((key) => valuesOf(repository, `remote.origin.${key}`)[0]);
  return createHash('sha256')
    .update(JSON.stringify([url, pushUrl]))
    .digest('hex');
}

/** That of a repository that was never pushed anywhere. */
export const NO_ORIGIN = originIn({ repository: [], owner: [] });

export function valuesOf(settings: GitSettings, wanted: string): string[] {
  return settings.flatMap(([name, value]) => (name === wanted && value ? [value] : []));
}

/** The settings, written as a file that git reads. */
export function settingsFile(settings: GitSettings): string {
  const quoted = (text: string) => `"${text.replace(/["\\]/g, '\\$&').replaceAll('\n', '\\n')}"`;
  return settings
    .map(([name, value]) => {
      const [, section = '', subsection, key = ''] = /^([^.]+)(?:\.(.*))?\.([^.]+)$/s.exec(name) ?? [];
      const head = subsection === undefined ? section : `${section} ${quoted(subsection)}`;
      return `[${head}]\n${key}${value === null ? '' : ` = ${quoted(value)}`}\n`;
    })
    .join('');
}
