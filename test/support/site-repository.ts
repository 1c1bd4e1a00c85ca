import { execFileSync } from 'node:child_process';
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { temporaryFolder } from './temporary-folder.ts';

/** A file's text, where a link leads, or null to delete it. */
type Files = Readonly<Record<string, string | { linksTo: string } | null>>;

/** A small site in a repository that was pushed to a bare one, and in which an agent can work. */
export class SiteRepository {
  readonly folder = temporaryFolder();
  readonly remote = temporaryFolder();
  #commits = 0;

  constructor(files: Files) {
    execFileSync('git', ['init', '-q', '--bare', '-b', 'main', this.remote]);
    this.git('init', '-q', '-b', 'main');
    this.git('config', 'user.name', 'Sam');
    this.git('config', 'user.email', 'sam@north.example');
    this.git('remote', 'add', 'origin', this.remote);
    this.commit(files);
    this.git('push', '-q', '-u', 'origin', 'main');
  }

  git(...args: string[]): string {
    return execFileSync('git', ['-C', this.folder, ...args], { encoding: 'utf8', stdio: 'pipe' }).trim();
  }

  commit(files: Files): string {
    for (const [path, content] of Object.entries(files)) {
      const target = join(this.folder, path);
      rmSync(target, { recursive: true, force: true });
      if (content === null) continue;
      mkdirSync(dirname(target), { recursive: true });
      if (typeof content === 'string') writeFileSync(target, content);
      else symlinkSync(content.linksTo, target);
    }
    this.git('add', '--all');
    // Two that are alike in all else would be one if made within a second.
    this.#commits += 1;
    this.git('commit', '-q', '-m', 'Change the site', '-m', `Change ${this.#commits}`);
    return this.git('rev-parse', 'HEAD');
  }

  /** A branch from the base branch with one commit, while the base branch stays checked out. */
  branch(name: string, files: Files): string {
    this.git('switch', '-q', '-c', name, 'main');
    const commit = this.commit(files);
    this.git('switch', '-q', 'main');
    return commit;
  }
}
