import { frameworkIn, PAGE_FILES } from '../../repositories/frameworks.ts';
import type { GitHistory } from './read-history.ts';

/** A site that is served as it lies there. */
const PLAIN_PAGES = [/^(?<path>(?:.+\/)?)index\.html$/];

/** Tells the path of the page that a file is, where that is certain. */
export function pageFinder({ topLevel, packageJson }: Pick<GitHistory, 'topLevel' | 'packageJson'>) {
  const framework = frameworkIn(packageJson);
  const isPlain = packageJson === null && topLevel.includes('index.html');
  const patterns = framework ? PAGE_FILES[framework]! : isPlain ? PLAIN_PAGES : [];
  return (file: string): string | null => {
    const found = patterns
      .map((pattern) => pattern.exec(file)?.groups?.path)
      .find((path) => path !== undefined);
    return found === undefined ? null : pathOf(found);
  };
}

/** Null where part of the path is made up when the page is asked for, or isn't shown by itself. */
function pathOf(path: string): string | null {
  const names = path.split('/').filter((name) => name !== '' && !/^\(\w[^.]*\)$/.test(name));
  if (names.at(-1) === 'index') names.pop();
  return names.every((name) => /^[\w~-]+$/.test(name) && !name.startsWith('_'))
    ? `/${names.join('/')}`
    : null;
}
