import { createHash } from 'node:crypto';
import { globSync, lstatSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { watchDisk } from '#engine/backup/watch-disk.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { all } from '#engine/storage/query.ts';
import { quietly } from '#engine/storage/quietly.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { Turns } from '../jobs/turns.ts';
import { fillFromOrigin, fillFromSite } from './fill-mirror.ts';
import { GitFailure, type GitProblem } from './git-failure.ts';
import { findGitFolder, ownGitPlace } from './git-folder.ts';
import type { GitPlace } from './git-process.ts';
import { codeOf } from './note-code.ts';
import { commitsIn, pullRefsOf } from './refs.ts';
import type { SiteCode } from './site-code.ts';

/** The service's own copy of a site's repository, in which git finds what it had when it was last brought up to date. */
export interface Mirror extends GitPlace {
  /** Whether it has what "origin" has now, or why nobody can tell. */
  origin: 'asked' | 'none' | AppError;
  /** The branches and commits of the site's repository that it couldn't take, since they are damaged or lack something. */
  damaged: readonly string[];
}

/** Somebody may wait for it twice. An agent's program gives up after a minute. */
const PATIENCE_MS = 20_000;
/** What "origin" gave last tells nearly as much. */
const PATIENCE_WITH_ORIGIN_MS = 10_000;

/** Where a mirror gets things from. Either can take long, and keeps nobody from the other. */
type Source = 'site' | 'origin';

/**
 * Whoever may write in a code folder decides what its repository says. So all that is checked, built, compared, merged and
 * released is read from a copy of our own, which is filled by fetches alone: for these, git names each object anew by its
 * content. Sites with the same code folder share one.
 */
export class Mirrors {
  readonly #stores: WorkspaceManager;
  readonly #stopping: AbortSignal;
  readonly #turns = new Turns();
  /** Ends the git that has a turn. */
  readonly #ends = new Map<string, AbortController>();
  /** What still waits for its turn serves whoever wants the same by then. */
  readonly #waiting = new Map<string, Promise<unknown>>();
  /** The mirrors that were searched for what a power cut has emptied. It ends the service too, so once is enough. */
  readonly #searched = new Set<string>();

  constructor(stores: WorkspaceManager, stopping: AbortSignal) {
    this.#stores = stores;
    this.#stopping = stopping;
  }

  /** Sees to it, while nobody waits, that there is a mirror for each code folder with orders under way. */
  keepUp(): void {
    // Whoever needs one is told why there is none.
    this.#makeLacking().catch(() => {});
  }

  /** One after the other: an update of the service can leave a hundred sites without. */
  async #makeLacking(): Promise<void> {
    for (const site of listSites(this.#stores.workspace)) {
      const code = await codeOf(this.#stores, site);
      const isLacking = code && this.#ordersOf(code).length > 0 && !isThere(this.#placeOf(code));
      if (isLacking) await this.follow(code).catch(() => {});
    }
  }

  /**
   * Deletes the mirrors of code folders that no site has any more. Not as soon as a site gives one up: it may be chosen
   * again, and have checked work that is nowhere else.
   */
  async deleteUnneeded(): Promise<void> {
    const { workspace, layout } = this.#stores;
    const isNeeded = (mirror: string) =>
      listSites(workspace).some(({ repo_path: path }) => path && this.#placeOf({ path }).folder === mirror);
    for (const name of globSync('*', { cwd: layout.mirrorsDir })) {
      const mirror = join(layout.mirrorsDir, name);
      if (isNeeded(mirror)) continue;
      const turns = [turnOf(mirror, 'site'), turnOf(mirror, 'origin')];
      // Or a host that hangs would keep the site from being removed.
      for (const turn of turns) this.#ends.get(turn)?.abort();
      await this.#turns.take(Object.fromEntries(turns.map((turn) => [turn, 1])), async () => {
        // The owner may have chosen the same code folder again.
        if (!isNeeded(mirror)) await rm(mirror, { recursive: true, force: true, maxRetries: 5 });
      });
    }
  }

  /** The mirror of a site's repository as that is now, with a commit that may be on none of its branches. */
  async follow(code: SiteCode, commit: string | null = null): Promise<Mirror> {
    const fromSite = (inParts: boolean) =>
      inTime(this.#fillFromSite(code, commit, inParts), PATIENCE_MS, 'repository_copied');
    const lacking = await fromSite(false);
    const asked = inTime(this.#fillFromOrigin(code), PATIENCE_WITH_ORIGIN_MS, 'remote_silent');
    const origin = await asked.then((hasOrigin) => (hasOrigin ? 'asked' : 'none'), asProblem);
    // What many branches lack, "origin" may have given by now.
    const damaged = lacking.length > 0 ? await fromSite(true) : [];
    // A part of a repository tells nothing by itself, as the list of where it is cut off can hide text.
    if (damaged.length > 0 && origin instanceof AppError && (await isPartialClone(code))) throw origin;
    return { ...this.#placeOf(code), origin, damaged };
  }

  /** The mirror as it is, once it has a commit. Waits for that as long as it takes. */
  async withCommit(code: SiteCode, commit: string): Promise<GitPlace> {
    const mirror = this.#placeOf(code);
    const fromSite = (inParts: boolean) => () => this.#fillFromSite(code, commit, inParts);
    for (const fill of [fromSite(false), () => this.#fillFromOrigin(code), fromSite(true)]) {
      // Git can't look into a damaged one, which the fill makes anew.
      const found = await commitsIn(mirror, [commit]).catch(() => null);
      if (found?.size) break;
      await fill();
    }
    return mirror;
  }

  #fillFromSite(code: SiteCode, commit: string | null, inParts: boolean): Promise<string[]> {
    return this.#inTurn(code, 'site', { commit, inParts }, (mirror) => {
      const known = this.#ordersOf(code).flatMap(({ commit_sha, base_commit }) => [commit_sha, base_commit]);
      const commits = [...new Set([commit, ...known])].filter((each) => typeof each === 'string');
      return fillFromSite(mirror, code, commits, inParts);
    });
  }

  #fillFromOrigin(code: SiteCode): Promise<boolean> {
    return this.#inTurn(code, 'origin', {}, (mirror) => {
      const pullRefs = this.#ordersOf(code).flatMap(({ pr_url }) => pullRefsOf(pr_url));
      return fillFromOrigin(mirror, code, pullRefs);
    });
  }

  /** Only one git at a time brings what is new from a source, and none of them may fill the drive. */
  #inTurn<Result>(
    code: SiteCode,
    source: Source,
    wanted: object,
    work: (mirror: GitPlace) => Promise<Result>,
  ): Promise<Result> {
    const mirror = this.#placeOf(code);
    const turn = turnOf(mirror.folder, source);
    const key = JSON.stringify({ code, source, wanted });
    const fill = async () => {
      this.#waiting.delete(key);
      this.#clearUp(mirror.folder, source);
      using disk = watchDisk(mirror.folder);
      const end = new AbortController();
      this.#ends.set(turn, end);
      try {
        return await work({ ...mirror, signal: AbortSignal.any([this.#stopping, disk.signal, end.signal]) });
      } catch (error) {
        // At once, since it may have filled the drive.
        this.#clearUp(mirror.folder, source);
        throw disk.signal.aborted ? new GitFailure('no_room') : error;
      } finally {
        this.#ends.delete(turn);
      }
    };
    const filled = this.#waiting.getOrInsertComputed(key, () => this.#turns.take({ [turn]: 1 }, fill));
    return filled as Promise<Result>;
  }

  /** Deletes what a git that was ended has left, unless it may be that of one which is at work. */
  #clearUp(folder: string, source: Source): void {
    const other = source === 'site' ? 'origin' : 'site';
    if (this.#turns.isTaken(turnOf(folder, other))) return;
    const objects = this.#searched.has(folder) ? [] : ['objects/??/[0-9a-f]*'];
    this.#searched.add(folder);
    const leftovers = ['*.lock', 'gc.pid', 'refs/**', 'objects/pack/tmp_*', ...objects];
    for (const name of globSync(leftovers, { cwd: folder })) {
      const path = join(folder, name);
      // Folders stay, and on Windows also what a git that is still ending has open. That goes the next time.
      quietly(() => {
        // A power cut can empty what was just written, and git neither reads such a ref or object nor replaces it.
        const isWritten = /^(?:refs|objects\W..\W)/.test(name) && !name.endsWith('.lock');
        const isKept = isWritten && lstatSync(path).size > 0;
        if (!isKept) rmSync(path, { force: true });
      });
    }
  }

  #placeOf({ path }: Pick<SiteCode, 'path'>): GitPlace {
    const name = createHash('sha256').update(path).digest('hex').slice(0, 16);
    return { ...ownGitPlace(join(this.#stores.layout.mirrorsDir, name)), signal: this.#stopping };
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

/** Whether something was ever copied into it as a whole. */
function isThere({ folder }: GitPlace): boolean {
  return globSync('objects/pack/*.pack', { cwd: folder }).length > 0;
}

/** Whether a repository has only a part of what "origin" has: the newest commits, or the files that were needed. */
async function isPartialClone({ path }: SiteCode): Promise<boolean> {
  const { path: folder } = await findGitFolder(path);
  return globSync(['shallow', 'objects/pack/*.promisor'], { cwd: folder }).length > 0;
}

function turnOf(mirror: string, source: Source): string {
  return `${mirror} ${source}`;
}

/** What goes on longer than somebody waits is there for whoever asks next. */
function inTime<Result>(work: Promise<Result>, patienceMs: number, problem: GitProblem): Promise<Result> {
  const late = Promise.withResolvers<never>();
  const patience = setTimeout(() => late.reject(new GitFailure(problem)), patienceMs);
  return Promise.race([work, late.promise]).finally(() => clearTimeout(patience));
}

function asProblem(error: unknown): AppError {
  if (error instanceof AppError) return error;
  throw error;
}
