import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { benchFolder } from './benchmark.ts';

/** What the made-up sites have in common: each page's share of the clicks. */
export const PAGES = {
  '/': 0.35,
  '/blocked-drains/': 0.2,
  '/hot-water/': 0.15,
  '/gas-fitting/': 0.12,
  '/leaks/': 0.08,
  '/about/': 0.05,
  '/contact/': 0.05,
};

/** A workspace for made-up sites, which goes with its folder once they have been judged. */
export async function openForJudging() {
  const folder = benchFolder();
  const stores = await WorkspaceManager.open({ dataDir: folder.path });
  return {
    stores,
    read: { dataDir: folder.path, gsc: stores.gsc, workspace: stores.workspace },
    [Symbol.dispose]() {
      stores.close();
      folder[Symbol.dispose]();
    },
  };
}

/** How many of 100 are so. */
export function ofHundred<Judged>(group: readonly Judged[], isSo: (judged: Judged) => boolean): number {
  return (100 * group.filter(isSo).length) / group.length;
}
