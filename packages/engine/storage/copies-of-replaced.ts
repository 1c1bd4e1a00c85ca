import { existsSync, globSync, linkSync } from 'node:fs';
import { basename, join, normalize } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { pathToFileURL } from 'node:url';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { pragma } from './query.ts';
import { quietly } from './quietly.ts';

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

/** How to go back from a damaged database to the one whose place it took; null where no whole copy of that is kept. */
export function howToGoBack(dataDir: string, damaged: string): string | null {
  const name = basename(damaged);
  // It was noted with "/", also on Windows.
  const beginning = normalize(damaged).replace(/\.db$/, '-until-');
  const copy = copiesOfReplaced(dataDir)
    .map(({ path }) => path)
    .filter((path) => path.startsWith(beginning) && isWhole(join(dataDir, path)))
    .sort()
    .at(-1);
  return copy
    ? `What ${name} held before another program replaced it is kept whole, as ${copy}. To go back to it, close ${PRODUCT_NAME}, move ${name} out of that folder and give the copy its name.`
    : null;
}

/** As far as can be told without reading all of it. */
function isWhole(copy: string): boolean {
  try {
    using db = new DatabaseSync(new URL('?immutable=1', pathToFileURL(copy)), { readOnly: true });
    return pragma(db, 'user_version') !== 0 && !existsSync(`${copy}-wal`);
  } catch {
    return false;
  }
}

/** Keeps a replaced database, to which only its links still lead, as "control-until-20261208T140530Z.db" beside it. */
export function keepCopy(database: string, files: readonly { path: string; link: string }[]): void {
  const copy = database.replace(/\.db$/, `-until-${isoUtcNow().replace(/[-:]/g, '')}.db`);
  for (const { path, link } of files) quietly(() => linkSync(link, path.replace(database, copy)));
  // To open and close it brings its log into it. Whoever gives it another name would leave that behind.
  quietly(() => {
    using db = new DatabaseSync(copy);
    pragma(db, 'schema_version');
  });
}
