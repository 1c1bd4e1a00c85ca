import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type GitPlace, NO_FILE } from './git-process.ts';
import { type GitSettings, settingsFile } from './git-settings.ts';

/** Git in a folder of ours, where nothing counts that the owner or the system have set. */
export function ownGitPlace(folder: string): GitPlace {
  return { folder, env: { GIT_DIR: folder, GIT_CONFIG_NOSYSTEM: '1', GIT_CONFIG_GLOBAL: NO_FILE } };
}

/** Makes a folder one that git takes for a repository. Its refs and objects are the caller's to see to. */
export function writeGitFolder(folder: string, objectFormat: string, settings: GitSettings): void {
  writeFileSync(
    join(folder, 'config'),
    settingsFile([
      ['core.repositoryFormatVersion', '1'],
      ['core.bare', 'true'],
      ['extensions.objectFormat', objectFormat],
      // What comes as a pack is there as a whole or not at all.
      ['transfer.unpackLimit', '1'],
      ...settings,
    ]),
  );
  writeFileSync(join(folder, 'HEAD'), 'ref: refs/heads/none\n');
}
