import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { type SiteInput, upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** An empty workspace database in a new file that goes when the test ends. */
export function workspaceStore(): WorkspaceStore {
  const store = new WorkspaceStore(join(temporaryFolder(), 'workspace.db'));
  onTestFinished(() => store.close());
  return store;
}

/** Adds a plain site under a slug of its own and answers its id. */
export function siteIn(store: WorkspaceStore, input: Partial<SiteInput> = {}): string {
  const slug = input.slug ?? `site-${crypto.randomUUID().slice(0, 8)}`;
  const site = upsertSite(store, { slug, name: slug, url: `https://${slug}.example`, ...input });
  return site.site_uid;
}
