import { existsSync, linkSync, readdirSync, renameSync, rmdirSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';
import { keepCopy } from './copies-of-replaced.ts';
import { layoutFor } from './data-dir.ts';
import { fileIdentity } from './file-identity.ts';
import { fileState } from './managed-store.ts';
import { orNothing } from './or-nothing.ts';
import { createPrivateFolder } from './private-folder.ts';
import { quietly } from './quietly.ts';

const LOCK = 'service-lock.db';

type LinkedFile = { path: string; link: string };

/**
 * Second names, as hard links, of the databases that a service has open, since another program may delete or replace
 * them. Drives without hard links go without. In the order of a service's life:
 *
 * 1. `settle` makes good what happened to the databases since the service before was killed.
 * 2. `keep` makes the links.
 * 3. `putBack` gives what is deleted its first name back, while the databases are open.
 * 4. `drop` makes good the rest once they are closed, and takes the links away.
 */
export class DatabaseLinks {
  readonly #root: string;
  /** Each claim on the data directory has its own: what others have written since must not meet an older log. */
  readonly #folder: string;
  /** What this service has open, each file with what it is known by. */
  #open: [path: string, file: string][] = [];

  constructor(root: string, claim = lastClaimOn(root)) {
    this.#root = root;
    this.#folder = join(layoutFor(root).openDatabasesDir, claim);
  }

  /** Only while nobody has the databases open. A killed service's links stay until the next one makes its own. */
  settle(): void {
    this.#returnLogs();
    const isOwn = this.#open.length > 0;
    const [, , lock] = this.#filesOf(join(this.#root, LOCK));
    // In a copy of the folder, in which nothing was replaced, the lock isn't the linked one either.
    this.#keepReplaced(isOwn || isSameFile(lock));
    // Another copy of the whole folder, put over this one, brings the lock of another claim.
    const others = isOwn ? [] : claimsOn(this.#root).map((claim) => new DatabaseLinks(this.#root, claim));
    for (const other of others) other.#keepReplaced(false);
    this.putBack();
  }

  /** Links these databases and no others, in which deleted data would live on. */
  keep(databases: readonly string[]): void {
    // Nobody can delete a file there that SQLite has open.
    if (process.platform !== 'win32') {
      // Before the new ones are made: to take a link away changes the file's time, too.
      if (!existsSync(this.#folder)) rmSync(dirname(this.#folder), { recursive: true, force: true });
      quietly(() => createPrivateFolder(this.#folder));
      for (const other of this.#databases()) if (!databases.includes(other)) this.forget(other);
      for (const files of databases.map((database) => this.#filesOf(database))) {
        // SQLite makes the log anew. What took the place of a linked database is another program's.
        const isReplaced = existsSync(files[2].link) && !isSameFile(files[2]);
        for (const file of files) if (!isReplaced || !existsSync(file.link)) addLink(file);
      }
    }
    const files = databases.flatMap((database) => {
      const [log, , file] = this.#filesOf(database);
      // A database that is on another drive, with a symbolic link in its place, has its log there. One that was deleted
      // while it was being opened can have lost its log for good.
      return existsSync(log.path) || !existsSync(database) ? [log, file] : [file];
    });
    this.#open = files.map(({ path, link }) => [path, fileIdentity(existsSync(link) ? link : path)]);
  }

  /** The open files that another program replaced or deleted. */
  lostFiles(): string[] {
    const isLost = ([path, file]: [string, string]) => file === 'absent' || fileIdentity(path) !== file;
    return this.#open.filter(isLost).map(([path]) => path);
  }

  /** From now on its owner can delete it. */
  forget(database: string): void {
    for (const { link } of this.#filesOf(database)) rmSync(link, { force: true });
  }

  /** Whether databases were deleted that the next start puts back. */
  areNeeded(): boolean {
    return this.#databases().some((database) => isDeleted(this.#filesOf(database)[2]));
  }

  /** Gives deleted databases, or these of them, their names again, each with its own log. */
  putBack(databases: readonly string[] = this.#databases()): void {
    for (const database of databases) {
      const files = this.#filesOf(database);
      if (isDeleted(files[2])) {
        createPrivateFolder(dirname(database));
        files.forEach(giveName);
      } else if (!isSameFile(files[2])) {
        // Only the logs, which would be played into the file in its place. That may itself have been linked since.
        for (const log of files.slice(0, 2)) if (isSameFile(log)) rmSync(log.path, { force: true });
      }
    }
  }

  /** Once the databases are closed. */
  drop(): void {
    this.settle();
    rmSync(this.#folder, { recursive: true, force: true });
    quietly(() => rmdirSync(dirname(this.#folder)));
  }

  /** Gives logs their names again that were deleted without their databases, unless those were changed since. */
  #returnLogs(): void {
    const links = statSync(this.#folder, { throwIfNoEntry: false });
    for (const database of this.#databases()) {
      const [log, , file] = this.#filesOf(database);
      if (!links || !isSameFile(file) || !isDeleted(log)) continue;
      // An older file that was copied into this one can bring its time of writing along, but not its time of change.
      // Further links, as of snapshots, change that as well, and so does a copy of the whole folder, which shows in the
      // times of the links' own.
      const { mtimeMs, ctimeMs, nlink } = statSync(database);
      const isChanged = nlink === 2 && links.ctimeMs === links.mtimeMs && ctimeMs > links.ctimeMs;
      if (statSync(log.link).mtimeMs > (isChanged ? ctimeMs : mtimeMs)) giveName(log);
    }
  }

  /** Keeps copies of databases that others took the place of, and takes away the logs that would be played into those. */
  #keepReplaced(isAtHome: boolean): void {
    for (const database of this.#databases()) {
      const files = this.#filesOf(database);
      const [log, , file] = files;
      const isReplaced = !isSameFile(file) && !isDeleted(file) && basename(database) !== LOCK;
      const isLogLeft = existsSync(log.path) && isSameFile(log);
      if (!isReplaced || !(isAtHome || isLogLeft)) continue;
      // In this order, a start that is killed in between is made up for by the next.
      keepCopy(database, files);
      this.putBack([database]);
    }
  }

  #databases(): string[] {
    return orNothing(() => readdirSync(this.#folder))
      .filter((name) => !name.includes('+'))
      .map((name) => join(this.#root, `${decodeURIComponent(name)}.db`));
  }

  /** The database itself comes last, so that it never has its name back without its log. */
  #filesOf(database: string): [log: LinkedFile, index: LinkedFile, database: LinkedFile] {
    // Without its ending, by which programs clear up.
    const name = relative(this.#root, database).slice(0, -'.db'.length);
    const link = join(this.#folder, encodeURIComponent(name));
    return [
      { path: `${database}-wal`, link: `${link}+log` },
      { path: `${database}-shm`, link: `${link}+index` },
      { path: database, link },
    ];
  }
}

function claimsOn(root: string): string[] {
  return orNothing(() => readdirSync(layoutFor(root).openDatabasesDir)).sort();
}

/** The lock is written to with each claim, and at no other time. */
function lastClaimOn(root: string): string {
  const lock = statSync(join(root, LOCK), { throwIfNoEntry: false });
  return lock ? String(Math.round(lock.mtimeMs)) : (claimsOn(root).at(-1) ?? '0');
}

function isSameFile({ path, link }: LinkedFile): boolean {
  return fileIdentity(path) === fileIdentity(link);
}

/** Some programs leave an empty file in its place. */
function isDeleted({ path, link }: LinkedFile): boolean {
  return fileState(path) !== null && fileState(link) === null;
}

function addLink(file: LinkedFile): void {
  if (!existsSync(file.path) || isSameFile(file)) return;
  rmSync(file.link, { force: true });
  quietly(() => linkSync(file.path, file.link));
  // A symbolic link may lead elsewhere from there.
  if (!isSameFile(file)) rmSync(file.link, { force: true });
}

function giveName(file: LinkedFile): void {
  if (!existsSync(file.link) || isSameFile(file)) return;
  renameSync(file.link, file.path);
  quietly(() => linkSync(file.path, file.link));
}
