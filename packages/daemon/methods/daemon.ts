/*
 * Answers questions about the service itself: a short ping, a full status and the request to stop.
 * Ping reads only what is already in memory, while status also waits for the sign-ins and the
 * Inbox and counts sites in the workspace store.
 */
import { listSites } from '#engine/storage/workspace/sites.ts';
import { authStatus } from '../auth/auth-status.ts';
import { countInbox, readInbox } from '../inbox/read-inbox.ts';
import { PASS_INTERVAL_MS } from '../jobs/schedules.ts';
import { spendHeadroom } from '../paid/spend-headroom.ts';
import type { Handlers } from '../server/handler.ts';
import { addresses } from '../settings/addresses.ts';

export const daemonHandlers = {
  'daemon.ping': (_input, service) => {
    const { pid, version, build, startedAt } = service.runtime;
    const { mcpAddress, socketPath } = addresses(service);
    return { ok: true, pid, version, build, startedAt, mcpAddress, socketPath };
  },
  'daemon.status': async (_input, service) => {
    const { stores, jobs, runtime } = service;
    // Left as a promise on purpose: readInbox gets the same one, so the sign-ins are looked up
    // once for both results.
    const signIns = authStatus(service);
    const [auth, inbox] = await Promise.all([signIns, readInbox(service, signIns)]);
    const { pid, version, startedAt, launchedBy } = runtime;
    // uptimeMs is held at 0 or more, since a clock set back behind startedAt would make the
    // difference negative.
    return {
      ok: true,
      pid,
      version,
      startedAt,
      uptimeMs: Math.max(0, Date.now() - Date.parse(startedAt)),
      dataDir: stores.layout.root,
      ...addresses(service),
      activeJobs: jobs.active(),
      triageCounts: countInbox(inbox).open,
      siteCount: listSites(stores.workspace).length,
      spend: spendHeadroom(service),
      auth,
      runtime: { launchedBy, scheduler: { intervalMs: PASS_INTERVAL_MS } },
    };
  },
  'daemon.shutdown': (_input, { requestStop }) => {
    requestStop();
    return { ok: true };
  },
} satisfies Partial<Handlers>;
