import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { GitHistory } from './read-history.ts';

/** Where a framework has its pages, each in a file of the page's own path. */
const PAGE_FILES: Record<string, readonly RegExp[]> = {
  next: [
    /^(?:src\/)?app\/(?<path>(?:.+\/)?)page\.(?:[jt]sx?|mdx?)$/,
    /^(?:src\/)?pages\/(?!api\/)(?<path>.+)\.(?:[jt]sx?|mdx?)$/,
  ],
  astro: [/^src\/pages\/(?<path>.+)\.(?:astro|mdx?|html)$/],
  nuxt: [/^(?:app\/)?pages\/(?<path>.+)\.vue$/],
  gatsby: [/^src\/pages\/(?<path>.+)\.(?:[jt]sx?|mdx?)$/],
  '@sveltejs/kit': [/^src\/routes\/(?<path>(?:.+\/)?)\+page(?:\.server)?\.(?:svelte|[jt]s)$/],
};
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

/** The framework that a site is made with, by what its code installs. */
export function frameworkIn(packageJson: string | null): string | null {
  const { dependencies, devDependencies } = safeJsonObject(packageJson);
  const installed = Object.keys({ ...(dependencies as object), ...(devDependencies as object) });
  return Object.keys(PAGE_FILES).find((name) => installed.includes(name)) ?? null;
}

/** Null where part of the path is made up when the page is asked for, or isn't shown by itself. */
function pathOf(path: string): string | null {
  const names = path.split('/').filter((name) => name !== '' && !/^\(\w[^.]*\)$/.test(name));
  if (names.at(-1) === 'index') names.pop();
  return names.every((name) => /^[\w~-]+$/.test(name) && !name.startsWith('_'))
    ? `/${names.join('/')}`
    : null;
}
