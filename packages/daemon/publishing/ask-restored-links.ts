import { RESTORED_FROM_CONFIG_KEY } from '#engine/daemon/inspect-stores.ts';
import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { onceOnline } from '../collect/once-online.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { everyMinutes } from '../jobs/schedules.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { inTurn } from './in-turn.ts';
import { publishedReports, storePublication } from './publication-records.ts';
import { forgetLeftPlace } from './target-secrets.ts';

/** The restore after which every link has answered. */
const ANSWERED = 'publishing.links_answered_after_restore';
/** Nothing else says that a report is gone: a page to log in at, say, can stand before one that is there. */
const GONE = [404, 410];

const isTime = everyMinutes(60);

/** So that the list of what is public is right again soon after a restore. */
export const restoredLinks: DueTask = {
  name: 'ask_restored_links',
  goesOnInDoubt: true,
  isDue: (lastDone, service) => isTime(lastDone) && unansweredRestore(service) !== null,
  run: (helpers) =>
    onceOnline(helpers, async () => {
      await inTurn(() => askRestoredLinks(helpers.service));
      return {};
    }),
};

/**
 * A backup knows nothing of the reports that were taken down after it was made. Once it is restored, their addresses
 * tell. Where a whole site is published at once, it would otherwise show them again. The caller has waited for its turn.
 */
export async function askRestoredLinks(service: ServiceContext): Promise<void> {
  const restore = unansweredRestore(service);
  if (restore === null) return;
  const { http, stores } = service;
  const restoredAt = String(safeJsonObject(restore).restoredAt);
  const links = publishedReports(stores.workspace).filter(
    ({ publication: { state, publishedAt } }) => state === 'live' && publishedAt <= restoredAt,
  );
  const answers = await Promise.all(
    links.map(async ({ report, publication }) => {
      const status = await http.request({ url: publication.url }).then(
        (answer) => answer.status,
        () => null,
      );
      if (status !== null && GONE.includes(status)) {
        const unpublished = { ...publication, state: 'unpublished', unpublishedAt: isoUtcNow() } as const;
        storePublication(stores.workspace, report.id, unpublished);
        await forgetLeftPlace(service, publication.targetId, publication.place);
      }
      return status;
    }),
  );
  if (!answers.includes(null)) setOwnConfig(stores.control, ANSWERED, restore);
}

function unansweredRestore({ stores }: Stored): string | null {
  const { control } = stores;
  const restore = getConfig(control, RESTORED_FROM_CONFIG_KEY);
  return restore === getConfig(control, ANSWERED) ? null : restore;
}
