import { join } from 'node:path';
import { APP_ROOT } from '#engine/install/app-root.ts';
import { installedBuild } from '#engine/install/install-manifest.ts';
import { withoutFrontMatter } from '#engine/playbooks/front-matter.ts';
import { type Playbook, PlaybookRepository } from '#engine/playbooks/playbook-repository.ts';
import { listPlaybookAddenda, upsertPlaybookAddendum } from '#engine/storage/workspace/playbook-addenda.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Caller } from '../caller.ts';
import { assertShortEnough } from '../server/record-size.ts';
import { ownerActNeeded } from '../server/refusals.ts';
import { requireSite } from '../sites/require-site.ts';

/** Its rules hold for every Work Order. */
const COMMON = 'common';

export function requirePlaybook(slug: string): Playbook {
  const playbook = files().get(slug);
  if (playbook) return playbook;
  throw new AppError('not_found', `Playbook "${slug}" was not found.`, { slug });
}

/** Every playbook, with what the owner added to it for the site, or without one for all sites. */
export function listPlaybooks(
  workspace: WorkspaceStore,
  siteUid: string | null,
): DaemonOutput<'playbooks.list'>['playbooks'] {
  const addenda = listPlaybookAddenda(workspace, siteUid).filter(({ site_uid }) => site_uid === siteUid);
  const playbooks = files();
  return playbooks.list().map(({ slug, title }) => ({
    slug,
    title,
    content: playbooks.get(slug)!.baseMarkdown,
    addendum: addenda.find(({ playbook_slug }) => playbook_slug === slug)?.content_md || null,
  }));
}

/** Agents follow these texts, so one that came from an agent could steer all the others. */
export function saveAddendum(
  workspace: WorkspaceStore,
  { slug, siteUid = null, content }: DaemonInput<'playbooks.saveAddendum'>,
  caller: Caller,
): void {
  if (caller.role !== 'owner') {
    throw ownerActNeeded('playbooks.saveAddendum', 'add to the playbook in Settings');
  }
  requirePlaybook(slug);
  if (siteUid !== null) requireSite(workspace, { siteUid });
  assertShortEnough({ content }, 'The addition');
  upsertPlaybookAddendum(workspace, { playbookSlug: slug, siteUid, contentMd: content });
}

/** All that a Work Order's agent has to follow: the common rules, the playbook, and what the owner added to them. */
export function playbookText(workspace: WorkspaceStore, siteUid: string, slug: string): string {
  const playbooks = files();
  const addenda = listPlaybookAddenda(workspace, siteUid).sort(
    // What was written for the site itself comes last, since the last word wins.
    (a, b) => Number(a.site_uid !== null) - Number(b.site_uid !== null),
  );
  const slugs = [...new Set([COMMON, slug])];
  const texts = slugs.map((each) => withoutFrontMatter(playbooks.get(each)?.baseMarkdown ?? ''));
  const added = slugs.flatMap((each) =>
    addenda.filter((addendum) => addendum.playbook_slug === each).map(({ content_md }) => content_md.trim()),
  );
  const additions = added.filter((text) => text !== '');
  if (additions.length > 0) texts.push(`# From the owner\n\n${additions.join('\n\n')}`);
  return texts
    .map((text) => text.trim())
    .filter((text) => text !== '')
    .join('\n\n');
}

function files(): PlaybookRepository {
  return new PlaybookRepository(installedBuild()?.playbooksDir ?? join(APP_ROOT, 'playbooks'));
}
