import { createHash } from 'node:crypto';
import { existsSync, readdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { all } from '#engine/storage/query.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { Turns } from '../jobs/turns.ts';
import { type Filling, fillMirror } from './fill-mirror.ts';
import type { GitPlace } from './git-process.ts';
import { ownGitPlace } from './own-git-folder.ts';
import { commitsIn, pullRefsOf } from './refs.ts';
import { codeOf, type SiteCode } from './site-code.ts';

/** The service's own copy of a site's repository, in which git finds what it had when it was last brought up to date. */
export type Mirror = GitPlace & Filling;

const DIRNAME = 'mirrors';
/** An agent's program gives up after a minute. */
const PATIENCE_MS = 30_000;

/**
 * Whoever may write in a code folder decides what its repository says. So all that is checked, built, compared, merged and
 * released is read from a copy of our own, which is filled by fetches alone: for these, git names each object anew by its
 * content. Sites with the same code folder share one.
 */
export class Mirrors {
  readonly #stores: WorkspaceManager;
  readonly #stopping: AbortSignal;
  readonly #turns = new Turns();
  /** What waits for its turn serves whoever asks for the same by then: "origin" can take seconds to answer. */
  readonly #asked = new Map<string, Promise<Mirror>>();

  constructor(stores: WorkspaceManager, stopping: AbortSignal) {
    this.#stores = stores;
    this.#stopping = stopping;
  }

  /** Sees to it, while nobody waits, that there is a mirror for each code folder with orders under way, and no other. */
  keepUp(): void {
    // Whoever needs a mirror is told why there is none, and one that is left goes the next time.
    this.#makeLacking()
      .then(() => this.deleteUnneeded())
      .catch(() => {});
  }

  /** One after the other: an update of the service can leave a hundred sites without. */
  async #makeLacking(): Promise<void> {
    const { control, workspace } = this.#stores;
    for (const site of listSites(workspace)) {
      const code = codeOf(control, site);
      if (!code || this.#ordersOf(code).length === 0) continue;
      const { folder } = this.#placeOf(code);
      if (!isThere(folder) && !this.#turns.isTaken(folder)) await this.#fill(code).catch(() => {});
    }
  }

  /** Deletes the mirrors of code folders that no site has any more. */
  async deleteUnneeded(): Promise<void> {
    const { workspace, layout } = this.#stores;
    const isNeeded = (mirror: GitPlace) =>
      listSites(workspace).some(
        ({ repo_path: path }) => path && this.#placeOf({ path }).folder === mirror.folder,
      );
    const folder = join(layout.root, DIRNAME);
    for (const name of existsSync(folder) ? readdirSync(folder) : []) {
      const mirror = ownGitPlace(join(folder, name));
      if (isNeeded(mirror)) continue;
      await this.#inTurn(mirror, async () => {
        // The owner may have chosen the same code folder again.
        if (!isNeeded(mirror)) await rm(mirror.folder, { recursive: true, force: true, maxRetries: 5 });
      });
    }
  }

  /** The mirror of a site's repository as that is now, with a commit that may be on none of its branches. */
  async follow(code: SiteCode, commit?: string | null): Promise<Mirror> {
    const late = Promise.withResolvers<never>();
    const patience = setTimeout(() => late.reject(stillCopying()), PATIENCE_MS);
    return Promise.race([this.#fill(code, commit), late.promise]).finally(() => clearTimeout(patience));
  }

  /** The mirror as it is, once it has a commit. Waits for that as long as it takes. */
  async withCommit(code: SiteCode, commit: string): Promise<GitPlace> {
    const mirror = this.#placeOf(code);
    const hasIt = isThere(mirror.folder) && (await commitsIn(mirror, [commit])).size > 0;
    return hasIt ? mirror : this.#fill(code, commit);
  }

  #fill(code: SiteCode, commit?: string | null): Promise<Mirror> {
    const mirror = this.#placeOf(code);
    const key = JSON.stringify([code, commit]);
    const asked = this.#asked.get(key);
    if (asked) return asked;
    const filled = this.#inTurn(mirror, async () => {
      this.#asked.delete(key);
      const orders = this.#ordersOf(code);
      const commits = orders.flatMap(({ commit_sha, base_commit }) => [commit_sha, base_commit]);
      const wanted = [...new Set([commit, ...commits])].filter((each) => typeof each === 'string');
      const pullRefs = orders.flatMap(({ pr_url }) => pullRefsOf(pr_url));
      return { ...mirror, ...(await fillMirror(mirror, code, wanted, pullRefs)) };
    });
    this.#asked.set(key, filled);
    return filled;
  }

  /** Only one git at a time changes anything in a mirror. */
  #inTurn<Result>({ folder }: GitPlace, work: () => Promise<Result>): Promise<Result> {
    return this.#turns.take({ [folder]: 1 }, work);
  }

  #placeOf({ path }: Pick<SiteCode, 'path'>): GitPlace {
    const name = createHash('sha256').update(path).digest('hex').slice(0, 16);
    return { ...ownGitPlace(join(this.#stores.layout.root, DIRNAME, name)), signal: this.#stopping };
  }

  /** Those under way whose work is in a code folder, or begins there. */
  #ordersOf({ path }: SiteCode): Pick<WorkOrderRow, 'commit_sha' | 'base_commit' | 'pr_url'>[] {
    return all(
      this.#stores.workspace.db,
      `SELECT work_orders.commit_sha, work_orders.base_commit, work_orders.pr_url
       FROM work_orders JOIN sites USING (site_uid)
       WHERE sites.repo_path = :path AND work_orders.status NOT IN ('merged', 'verified_live', 'cancelled')
         AND coalesce(work_orders.commit_sha, work_orders.base_commit) IS NOT NULL`,
      { path },
    );
  }
}

function isThere(mirror: string): boolean {
  return existsSync(join(mirror, 'HEAD'));
}

function stillCopying(): AppError {
  return new AppError(
    'busy',
    "The service is still copying the site's repository, which takes a while for a large one.",
    { reason: 'repository_copied' },
    'Try again in some minutes.',
  );
}
