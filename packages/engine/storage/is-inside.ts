import { realpathSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';

/** Whether one folder is the other, or lies below it. */
export function isInside(child: string, parent: string): boolean {
  const path = relative(parent, child);
  return path === '' || (!isAbsolute(path) && path.split(sep)[0] !== '..');
}

/** Whether one of two folders lies in the other, by its name or by where a link leads. */
export function overlap(one: string, other: string): boolean {
  const [realOne, realOther] = [realPath(one), realPath(other)];
  return [
    [one, other],
    [other, one],
    [realOne, realOther],
    [realOther, realOne],
  ].some(([child, parent]) => isInside(child!, parent!));
}

/** Where a path leads that needn't exist to its end. */
export function realPath(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    const parent = dirname(path);
    return parent === path ? path : join(realPath(parent), basename(path));
  }
}
