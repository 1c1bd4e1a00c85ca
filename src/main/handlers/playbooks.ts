/*
 * Serves playbooks from a local repository and joins to a requested one the owner's addendum,
 * which the daemon keeps. Reading a playbook still works while the daemon is unavailable, but
 * saving an addendum needs it.
 */
import type { Playbook, PlaybookRepository } from '#engine/playbooks/playbook-repository.ts';
import { DaemonUnavailableError } from '#engine/socket/link-errors.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

/** The playbooks themselves are files of ours. What the owner added to them is with the service. */
export function playbookHandlers(daemon: Daemon, playbooks: PlaybookRepository) {
  return {
    'playbooks.list': async () => ({ playbooks: playbooks.list() }),
    'playbooks.get': async ({ slug, siteUid = null }) => ({
      ...requirePlaybook(playbooks, slug),
      addendumMarkdown: await addendum(daemon, slug, siteUid),
    }),
    'playbooks.saveAddendum': async ({ slug, siteUid, addendumMarkdown }) => {
      // Checked first, so that no addendum is sent for a slug without a playbook.
      requirePlaybook(playbooks, slug);
      // Unlike in reading, a daemon that is away makes this fail, so saved is reported after the
      // daemon has answered.
      await daemon.call('playbooks.saveAddendum', { slug, siteUid, content: addendumMarkdown });
      return { saved: true };
    },
  } satisfies Partial<AppHandlers>;
}

function requirePlaybook(playbooks: PlaybookRepository, slug: string): Playbook {
  const playbook = playbooks.get(slug);
  if (playbook) return playbook;
  throw new AppError('not_found', `Playbook "${slug}" was not found.`);
}

/** Null while the service is away: the playbook can still be read. */
async function addendum(daemon: Daemon, slug: string, siteUid: string | null): Promise<string | null> {
  try {
    const { playbooks } = await daemon.call('playbooks.list', { siteUid });
    // An empty string means that the daemon answered but holds no addendum, whereas null means
    // that it couldn't be asked.
    return playbooks.find((playbook) => playbook.slug === slug)?.addendum ?? '';
  } catch (error) {
    if (error instanceof DaemonUnavailableError) return null;
    throw error;
  }
}
