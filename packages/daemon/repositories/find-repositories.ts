import { lstat, readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { fromNode } from '#shared/errors/system-error.ts';
import { frameworkIn } from './frameworks.ts';

export interface Repository {
  path: string;
  /** Whether it only belongs to another one, as the working trees that agents make for themselves do. */
  isFurther: boolean;
  framework: string | null;
  /** The domains that it may be the site of, the surest first, each with what names it. */
  domains: { domain: string; namedBy: string }[];
}

/** Below the folder that was given. Projects are seldom kept deeper, and a whole disk would take minutes. */
const DEEPEST = 4;
const MOST_FOLDERS = 20_000;
const MOST_BYTES = 262_144;

/** Files in which a site's own address stands, and how it is written there. */
const ADDRESS_FILES: readonly (readonly [file: string, address: RegExp])[] = [
  ...['CNAME', 'public/CNAME', 'static/CNAME'].map((file) => [file, /^\s*([\w.-]+)\s*$/] as const),
  ...['js', 'mjs', 'ts', 'mts'].map(
    (end) => [`astro.config.${end}`, /^[ \t]*site\s*:\s*['"`](https?:[^'"`]+)/m] as const,
  ),
  ...['js', 'mjs', 'cjs'].map(
    (end) => [`next-sitemap.config.${end}`, /\bsiteUrl\s*:[^\n]*?['"`](https?:[^'"`]+)/] as const,
  ),
  ['gatsby-config.js', /\bsiteUrl\s*:\s*['"`](https?:[^'"`]+)/],
  ['hugo.toml', /^[ \t]*baseURL\s*=\s*['"](https?:[^'"]+)/im],
  ['_config.yml', /^url\s*:\s*['"]?(https?:[^'"\s]+)/m],
];

/** The git repositories in a folder and below it. Links are not followed. */
export async function findRepositories(folder: string): Promise<Repository[]> {
  const found: Repository[] = [];
  const waiting = [{ path: folder, depth: 0 }];
  for (let read = 0; waiting.length > 0 && read < MOST_FOLDERS; read += 1) {
    const { path, depth } = waiting.shift()!;
    const entries = await readdir(path, { withFileTypes: true }).catch((error) => {
      if (depth === 0) throw unreadable(path, error);
      // Somebody else's, gone meanwhile, or on a drive that no longer answers: the other folders still count.
      return [];
    });
    const git = entries.find(({ name }) => name === '.git');
    if (git) found.push({ ...(await readRepository(path)), isFurther: git.isFile() });
    else if (depth < DEEPEST) {
      const folders = entries.filter(
        (entry) => entry.isDirectory() && !/^\.|^node_modules$/.test(entry.name),
      );
      waiting.push(...folders.map(({ name }) => ({ path: join(path, name), depth: depth + 1 })));
    }
  }
  return found;
}

async function readRepository(path: string): Promise<Omit<Repository, 'isFurther'>> {
  const packageJson = await readSmall(join(path, 'package.json'));
  const domains: Repository['domains'] = [];
  const add = (address: unknown, namedBy: string) => {
    const domain = typeof address === 'string' ? normalizeDomain(address) : '';
    if (domain !== '') domains.push({ domain, namedBy });
  };
  for (const [file, pattern] of ADDRESS_FILES) {
    add(pattern.exec((await readSmall(join(path, file))) ?? '')?.[1], file);
  }
  add(safeJsonObject(packageJson).homepage, 'package.json');
  add(basename(path), 'folder name');
  return { path, framework: frameworkIn(packageJson), domains };
}

/** Null when there is no such plain file of a size that people write. */
async function readSmall(path: string): Promise<string | null> {
  try {
    const file = await lstat(path);
    return file.isFile() && file.size <= MOST_BYTES ? await readFile(path, 'utf8') : null;
  } catch {
    return null;
  }
}

function unreadable(folder: string, error: unknown): AppError {
  return new AppError(
    'not_found',
    'A folder to look in is not there, or cannot be read.',
    { folder },
    fromNode(error)?.next,
  );
}
