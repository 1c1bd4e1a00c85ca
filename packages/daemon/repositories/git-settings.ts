import { askGit } from './git-process.ts';
import { asItIs } from './open-repository.ts';

/** Settings by their names as git writes them, in the order in which they count. */
export type GitSettings = readonly (readonly [name: string, value: string | null])[];

export interface SettingsOfRepository {
  /** The repository's own, which somebody else may have written. */
  repository: GitSettings;
  /** The owner's, with those that they keep for this repository or folder. */
  owner: GitSettings;
}

/** Git runs nothing to list settings. */
export async function readSettings(folder: string): Promise<SettingsOfRepository> {
  const parts = (await askGit(asItIs(folder), ['config', '--list', '--show-scope', '-z'])).split('\0');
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
  return { repository: of('local', 'worktree'), owner: of('system', 'global') };
}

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
