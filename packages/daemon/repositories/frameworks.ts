import { safeJsonObject } from '#engine/storage/safe-json-object.ts';

/** Where a framework has its pages, each in a file of the page's own path. */
export const PAGE_FILES: Record<string, readonly RegExp[]> = {
  next: [
    /^(?:src\/)?app\/(?<path>(?:.+\/)?)page\.(?:[jt]sx?|mdx?)$/,
    /^(?:src\/)?pages\/(?!api\/)(?<path>.+)\.(?:[jt]sx?|mdx?)$/,
  ],
  astro: [/^src\/pages\/(?<path>.+)\.(?:astro|mdx?|html)$/],
  nuxt: [/^(?:app\/)?pages\/(?<path>.+)\.vue$/],
  gatsby: [/^src\/pages\/(?<path>.+)\.(?:[jt]sx?|mdx?)$/],
  '@sveltejs/kit': [/^src\/routes\/(?<path>(?:.+\/)?)\+page(?:\.server)?\.(?:svelte|[jt]s)$/],
};

/** The framework that a site is made with, by what its code installs. */
export function frameworkIn(packageJson: string | null): string | null {
  const { dependencies, devDependencies } = safeJsonObject(packageJson);
  const installed = Object.keys({ ...(dependencies as object), ...(devDependencies as object) });
  return Object.keys(PAGE_FILES).find((name) => installed.includes(name)) ?? null;
}
