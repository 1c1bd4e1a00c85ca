import { listCollectionRuns } from '#engine/storage/workspace/collection-runs.ts';
import { actorOf } from '../server/caller.ts';
import type { Handlers } from '../server/handler.ts';

const MOST_RUNS = 500;

export const runHandlers = {
  'runs.list': ({ siteUid, limit = 50 } = {}, { stores, jobs }) => ({
    runs: listCollectionRuns(stores.workspace, siteUid, Math.min(limit, MOST_RUNS)),
    active: jobs.active(siteUid),
  }),
  'runs.runDue': (input, service, caller) => {
    const started = service.scheduler.runDue(actorOf(caller));
    return input?.async ? started : service.jobs.finished(started);
  },
} satisfies Partial<Handlers>;
