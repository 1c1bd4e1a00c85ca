import { constants, lstatSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve, sep } from 'node:path';
import { atomicRenameWithRetrySync } from '#engine/storage/atomic-rename.ts';
import { readPlainFile } from '#engine/storage/read-plain-file.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { HeldFolder } from './held-folder.ts';

export const FACTS_FILE = 'site-facts.json';

const MOST_BYTES = 1_048_576;

/** What a new file begins with: blanks to fill in, since whoever reads the code takes the rest for true. */
const TEMPLATE: Readonly<Record<string, unknown>> = {
  $schema: 'drumel://templates/site-facts.json',
  business_name: '',
  business_reg: '',
  trade_licence: '',
  phone_primary: '',
  service_areas: [],
  warranty_terms: '',
  verified_notes: 'All claims in Work Orders must match verified facts stored in this file.',
};

/** What new files began with before, and may still hold. */
const EARLIER_TEMPLATE: Readonly<Record<string, unknown>> = {
  business_name: 'Example Trade Co',
  business_reg: '00 000 000 000',
};

/** The facts that a site's code folder states: one JSON object, an entry for each. */
export class FactsFile implements Disposable {
  readonly path: string;
  readonly #folder: HeldFolder;

  constructor(site: SiteRow) {
    this.#folder = codeFolder(site);
    this.path = join(this.#folder.path, FACTS_FILE);
  }

  [Symbol.dispose](): void {
    this.#folder[Symbol.dispose]();
  }

  /** The facts in it, without what is blank or still as the template has it. Null when there is no file. */
  facts(): Map<string, unknown> | null {
    const entries = entriesIn(this.#text());
    return entries && new Map(Object.entries(entries).filter(([key, value]) => isFact(key, value)));
  }

  /** Writes the facts over those with their keys. Everything else in the file stays. */
  write(facts: ReadonlyMap<string, unknown>, tries = 9): void {
    const before = this.#text();
    const entries = entriesIn(before);
    const changed = { ...(entries ?? TEMPLATE), ...Object.fromEntries(facts) };
    if (entries && JSON.stringify(changed) === JSON.stringify(entries)) return;
    const text = JSON.stringify(changed, null, isDeep(changed) ? 0 : 2);
    const unfinished = join(this.#folder.way, `.${FACTS_FILE}.${crypto.randomUUID()}`);
    try {
      writeFileSync(unfinished, `${text}\n`, { flag: 'wx', flush: true });
      // That takes a while, in which the owner may have saved the file.
      if (tries > 1 && this.#text() !== before) this.write(facts, tries - 1);
      else atomicRenameWithRetrySync(unfinished, join(this.#folder.way, FACTS_FILE));
    } finally {
      rmSync(unfinished, { force: true });
    }
  }

  #text(): string | null {
    const path = join(this.#folder.way, FACTS_FILE);
    const file = lstatSync(path, { throwIfNoEntry: false });
    if (!file) return null;
    // A link could lead out of the repository, whose content is other people's too.
    const text = file.isFile() ? readPlainFile(path, MOST_BYTES, constants.O_NOFOLLOW) : null;
    if (text === null) throw unreadable('it is no plain file of at most 1 MB');
    return text;
  }
}

function entriesIn(text: string | null): Record<string, unknown> | null {
  if (text === null) return null;
  try {
    const entries: unknown = JSON.parse(text.replace(/^\uFEFF/, ''));
    if (entries !== null && typeof entries === 'object' && !Array.isArray(entries)) return { ...entries };
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
  }
  throw unreadable('it does not hold one JSON object');
}

/** An agent can write a million brackets, which would take gigabytes once each has a line with its indent. */
function isDeep(value: unknown, levels = 8): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((each) => isDeep(each, levels - 1));
}

function isFact(key: string, value: unknown): boolean {
  const isBlank = value === null || (typeof value === 'string' && value.trim() === '');
  const isEmpty = typeof value === 'object' && value !== null && Object.keys(value).length === 0;
  const isTemplate = value === TEMPLATE[key] || value === EARLIER_TEMPLATE[key];
  return /^[^$\s]/.test(key) && !isBlank && !isEmpty && !isTemplate;
}

/** The site's own folder, where several sites share a repository. */
function codeFolder({ repo_path, app_subdir }: SiteRow): HeldFolder {
  if (!repo_path) {
    throw new AppError(
      'conflict',
      'This site has no code folder.',
      { reason: 'no_repo' },
      "Choose the code folder in the site's settings.",
    );
  }
  using repository = heldFolder(repo_path);
  const folder = heldFolder(resolve(repository.path, app_subdir ?? ''));
  if (`${folder.path}${sep}`.startsWith(repository.path.replace(/[\\/]?$/, sep))) return folder;
  folder[Symbol.dispose]();
  throw new AppError('conflict', "The site's folder lies outside its repository.", {
    reason: 'outside_repo',
  });
}

function heldFolder(path: string): HeldFolder {
  try {
    return new HeldFolder(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    throw new AppError(
      'not_found',
      "The site's code folder is not there any more.",
      { reason: 'repo_missing' },
      "Choose the code folder again in the site's settings.",
    );
  }
}

function unreadable(why: string): AppError {
  return new AppError(
    'conflict',
    `${FACTS_FILE} cannot be read: ${why}. Nothing was changed.`,
    { reason: 'facts_file_unreadable' },
    'Correct the file in the code folder, then try again.',
  );
}
