import { listCollectionRuns } from '#engine/storage/workspace/collection-runs.ts';
import { actorOf } from '../caller.ts';
import { MONTHS_KEPT } from '../collect/search-console/missing-days.ts';
import { noProperty } from '../collect/search-console/search-target.ts';
import { sitesIn } from '../collect/snapshots.ts';
import { runDfs } from '../paid/run-dfs.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';

const MOST_RUNS = 500;

export const runHandlers = {
  'runs.list': ({ siteUid, limit = 50 } = {}, { stores, jobs }) => ({
    runs: listCollectionRuns(stores.workspace, siteUid, Math.min(limit, MOST_RUNS)),
    active: jobs.active(siteUid),
  }),
  'runs.snapshot': async (
    { async: isAsync, idempotencyKey, clientGroup, ...named } = {},
    service,
    caller,
  ) => {
    const { workspace } = service.stores;
    const siteUid = named.siteUid || named.slug ? requireSite(workspace, named).site_uid : undefined;
    const payload = siteUid === undefined ? { clientGroup } : { siteUid };
    const sites = sitesIn(workspace, payload).map(({ site_uid, slug }) => ({ siteUid: site_uid, slug }));
    const started = service.jobs.start('snapshot', {
      payload,
      actor: actorOf(caller),
      siteUid,
      idempotencyKey,
    });
    const answer = isAsync ? started : await service.jobs.finished(started);
    return { ...answer, queuedSites: sites.length, sites };
  },
  'runs.gscBackfill': (input, service, caller) => {
    const { site_uid: siteUid, gsc_property } = requireSite(service.stores.workspace, input);
    if (!gsc_property?.trim()) throw noProperty();
    const { months = MONTHS_KEPT, idempotencyKey, async } = input;
    const payload = { siteUid, months: Math.min(months, MONTHS_KEPT) };
    const started = service.jobs.start('gsc_backfill', {
      payload,
      actor: actorOf(caller),
      siteUid,
      idempotencyKey,
    });
    return async ? started : service.jobs.finished(started);
  },
  'runs.runDue': (input, service, caller) => {
    const started = service.scheduler.runDue(actorOf(caller));
    return input?.async ? started : service.jobs.finished(started);
  },
  'runs.dfs': (input, service, caller) => runDfs(service, input, actorOf(caller)),
} satisfies Partial<Handlers>;
