import { readFile } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';

export interface StaticFile {
  type: string;
  body: Buffer;
}

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
};

/** The file that an address path names, or null for one that leads out of the folder. */
export function resolveStaticAsset(folder: string, pathname: string): string | null {
  const root = resolve(folder);
  let path: string;
  try {
    path = decodeURIComponent(pathname);
  } catch {
    return null;
  }
  if (path.includes('\0')) return null;
  const file = resolve(root, path.replace(/^\/+/, '') || 'index.html');
  return file === root || file.startsWith(root + sep) ? file : null;
}

/** The file; for a path without an extension, which names a place in the page, the page; or null. */
export async function readStaticFile(folder: string, path: string): Promise<StaticFile | null> {
  const file = await readWhole(path);
  if (file || extname(path) !== '') return file;
  return readWhole(join(folder, 'index.html'));
}

/** A folder, and whatever can't be read, counts as missing. */
async function readWhole(path: string): Promise<StaticFile | null> {
  try {
    const type = TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
    return { type, body: await readFile(path) };
  } catch {
    return null;
  }
}
