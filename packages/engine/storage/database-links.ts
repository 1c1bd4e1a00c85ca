import { existsSync, globSync, linkSync, readdirSync, rmdirSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { isoUtcNow } from '#shared/stored-time.ts';
import { fileIdentity } from './file-identity.ts';
import { fileState } from './managed-store.ts';
import { orNothing } from './or-nothing.ts';
import { createPrivateFolder } from './private-folder.ts';
import { pragma } from './query.ts';
import { quietly } from './quietly.ts';

const LINKS_DIRNAME = '.open-databases';
const LOCK = 'service-lock';

/**
 * The files of an open database, each with its second name. The database itself comes last, so that it never has its name
 * back without its log.
 */
type LinkedFiles = readonly [log: LinkedFile, index: LinkedFile, database: LinkedFile];
type LinkedFile = readonly [path: string, link: string];

/**
 * Second names, as hard links, of the databases that a service has open. Another program may delete the first ones, and
 * the service or the computer be cut off before anybody notices. Drives without hard links go without.
 */
export class DatabaseLinks {
  readonly #root: string;
  /** Each claim on the data directory has its own: what others have written since must not meet an older log. */
  readonly #folder: string;

  constructor(root: string) {
    const links = join(root, LINKS_DIRNAME);
    const [linkedLock = LOCK] = globSync(`*/${LOCK}`, { cwd: links });
    // Its file is written to with each claim, and at no other time.
    const claimed = [join(root, `${LOCK}.db`), join(links, linkedLock)].find((path) => existsSync(path));
    this.#root = root;
    this.#folder = join(links, String(claimed ? Math.trunc(statSync(claimed).mtimeMs) : 0));
  }

  /** Links these databases and no others, in which deleted data would live on. */
  keep(databases: readonly string[]): void {
    // Nobody can delete a file there that SQLite has open.
    if (process.platform === 'win32') return;
    quietly(() => createPrivateFolder(this.#folder));
    for (const database of databases) {
      for (const file of this.#filesOf(database)) {
        const [path, link] = file;
        if (!existsSync(path) || isSameFile(file)) continue;
        rmSync(link, { force: true });
        quietly(() => linkSync(path, link));
      }
    }
    for (const other of this.#databases()) if (!databases.includes(other)) this.forget(other);
    const links = dirname(this.#folder);
    for (const claim of orNothing(() => readdirSync(links))) {
      if (claim !== basename(this.#folder)) rmSync(join(links, claim), { recursive: true, force: true });
    }
  }

  /** From now on its owner can delete it. */
  forget(database: string): void {
    for (const [, link] of this.#filesOf(database)) rmSync(link, { force: true });
  }

  /** Whether databases were deleted that the next start puts back. */
  areNeeded(): boolean {
    return this.#databases().some((database) => this.#isDeleted(database));
  }

  /** Gives deleted databases, or these of them, their names again, each with its own log. */
  putBack(databases: readonly string[] = this.#databases()): void {
    for (const database of databases) {
      const files = this.#filesOf(database);
      if (this.#isDeleted(database)) {
        createPrivateFolder(dirname(database));
        files.forEach(giveName);
      } else if (!isLinked(files)) {
        // Whoever opened the file in its place would have this log played into that.
        for (const file of files) if (isSameFile(file)) rmSync(file[0], { force: true });
      }
    }
  }

  /**
   * Gives logs their names again that were deleted without their databases. Only while nobody has those open, since they
   * may have new logs by then.
   */
  putBackLogs(): void {
    for (const files of this.#databases().map((database) => this.#filesOf(database))) {
      const [log, , [database]] = files;
      const [found, linked] = log.map((path) => statSync(path, { throwIfNoEntry: false }));
      if (!linked || found?.size || !isLinked(files)) continue;
      // One that SQLite took away is older than the database, into which it was brought.
      if (linked.mtimeMs > statSync(database).mtimeMs) giveName(log);
    }
  }

  /** Whether the folder is the one in which they were made, and no copy of it, in which nothing was replaced. */
  areAtHome(): boolean {
    return isLinked(this.#filesOf(join(this.#root, `${LOCK}.db`)));
  }

  /** Keeps what other files have replaced beside those. */
  keepReplaced(): void {
    for (const database of this.#databases()) {
      if (basename(database) === `${LOCK}.db` || isLinked(this.#filesOf(database))) continue;
      this.#keepCopy(database);
    }
  }

  /** Takes the links away, once the databases are closed. */
  drop(): void {
    this.putBack();
    this.keepReplaced();
    rmSync(this.#folder, { recursive: true, force: true });
    quietly(() => rmdirSync(dirname(this.#folder)));
  }

  /** Under a name of its own: "control-until-20261208T140530Z.db". */
  #keepCopy(database: string): void {
    const copy = database.replace(/\.db$/, `-until-${isoUtcNow().replace(/[-:]/g, '')}.db`);
    for (const [path, link] of this.#filesOf(database)) {
      quietly(() => linkSync(link, path.replace(database, copy)));
    }
    // To open and close it brings its log into it. Whoever gives it another name would leave that behind.
    quietly(() => {
      using db = new DatabaseSync(copy);
      pragma(db, 'schema_version');
    });
  }

  /** Some programs leave an empty file in its place. */
  #isDeleted(database: string): boolean {
    const [path, link] = this.#filesOf(database).at(-1)!;
    return fileState(path) !== null && fileState(link) === null;
  }

  #databases(): string[] {
    return orNothing(() => readdirSync(this.#folder))
      .filter((name) => !name.includes('+'))
      .map((name) => join(this.#root, `${decodeURIComponent(name)}.db`));
  }

  #filesOf(database: string): LinkedFiles {
    // Without its ending, by which programs clear up.
    const name = relative(this.#root, database).slice(0, -'.db'.length);
    const link = join(this.#folder, encodeURIComponent(name));
    return [
      [`${database}-wal`, `${link}+log`],
      [`${database}-shm`, `${link}+index`],
      [database, link],
    ];
  }
}

function isLinked([, , database]: LinkedFiles): boolean {
  return isSameFile(database);
}

function isSameFile([path, link]: LinkedFile): boolean {
  return fileIdentity(path) === fileIdentity(link);
}

function giveName(file: LinkedFile): void {
  const [path, link] = file;
  if (!existsSync(link) || isSameFile(file)) return;
  rmSync(path, { force: true });
  linkSync(link, path);
}

export interface KeptCopy {
  /** Its path from the data directory on */
  path: string;
  /** The name of the database that it is a copy of */
  database: string;
  /** The moment until which it was written to */
  until: string;
}

/** The copies in a data directory of databases that other programs replaced. Nobody but the owner knows whether they are of use. */
export function copiesOfReplaced(dataDir: string): KeptCopy[] {
  return globSync(['*-until-*.db', 'generations/*/*-until-*.db'], { cwd: dataDir }).flatMap((path) => {
    const [, name, until] = /^(.+)-until-(\d{8}T\d{6}Z)\.db$/.exec(basename(path)) ?? [];
    return until ? { path, database: `${name}.db`, until: Temporal.Instant.from(until).toString() } : [];
  });
}
