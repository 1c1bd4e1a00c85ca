import { scrubLogText } from '#engine/daemon/scrub-log-text.ts';
import { READ_TOOLS } from '#engine/mcp/read-tools.ts';
import { deleteOldAgentActivity, recordAgentActivity } from '#engine/storage/workspace/agent-activity.ts';
import { getSiteBySlug, getSiteIncludingHidden, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { cutText } from '#shared/cut-text.ts';
import type { DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import { DAEMON_METHODS } from '#shared/daemon-registry/daemon-methods.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { Caller } from '../caller.ts';
import type { ServiceContext } from '../service-context.ts';
import { scrubbed } from './scrubbed.ts';
import { subjectOf } from './subject-of-call.ts';

export interface Call {
  method: DaemonMethod;
  input: unknown;
  caller: Caller;
  milliseconds: number;
}

export type Outcome = { answer: unknown } | { error: unknown };

type Fields = Record<string, unknown>;

/** Lists of a thousand entries have to fit into one answer. */
const LONGEST_SUMMARY = 1_000;
const EVENTS_KEPT = 10_000;
const CLEAN_UP_EVERY = 500;
/** The calls that only read, as the log names them: by their tool, or else by their method. */
const READS = [...READ_TOOLS, ...Object.keys(DAEMON_METHODS).filter(isRead)];

/** Writes that the window and the login service make by themselves. Nobody decided on them. */
const NOBODYS_ACTS: ReadonlySet<DaemonMethod> = new Set(['sites.favicon', 'runs.runDue']);

/** These write their own entry, which names the deleted record. */
const TELL_OF_THEMSELVES: ReadonlySet<DaemonMethod> = new Set([
  'facts.delete',
  'proof.delete',
  'facts.deleteDecision',
]);

/**
 * Puts a call into the activity log: everything that agents ask for, refused or not, and what the owner does.
 * The call itself never fails over it.
 */
export function recordCall(service: ServiceContext, call: Call, outcome: Outcome): void {
  const { workspace } = service.stores;
  try {
    if (!isActivity(call, outcome)) return;
    const { method, input, caller, milliseconds } = call;
    const failed = 'error' in outcome;
    const site = siteOf(workspace, input, failed ? null : outcome.answer);
    const event = recordAgentActivity(workspace, {
      actorId: caller.role === 'owner' ? 'owner' : caller.profileId,
      siteUid: site?.site_uid ?? null,
      eventKind: failed ? 'error' : caller.role === 'owner' ? 'owner_act' : 'tool_call',
      toolName: (caller.role === 'profile' && caller.tool) || method,
      summary: cutText(
        scrubLogText(failed ? plainErrorMessage(outcome.error) : inWords(method, site)),
        LONGEST_SUMMARY,
      ),
      payload: scrubbed({
        status: failed ? 'error' : 'ok',
        method,
        ...(caller.role === 'profile' &&
          caller.clientName && { clientName: caller.clientName.slice(0, 200) }),
        ...(failed && problem(outcome.error)),
        durationMs: Math.round(milliseconds),
        about: subjectOf(input),
      }),
    });
    if (event.id % CLEAN_UP_EVERY === 0) deleteOldAgentActivity(workspace, EVENTS_KEPT, READS);
  } catch (error) {
    service.log.error(`The activity log missed a call of ${call.method}.`, error);
  }
}

function isActivity({ method, input, caller }: Call, outcome: Outcome): boolean {
  if (caller.role === 'profile') return true;
  if (DAEMON_METHODS[method].flags.readOnly || NOBODYS_ACTS.has(method)) return false;
  if ((input as Fields | undefined)?.dryRun === true) return false;
  return 'error' in outcome || !TELL_OF_THEMSELVES.has(method);
}

function isRead(method: string): boolean {
  return DAEMON_METHODS[method as DaemonMethod].flags.readOnly;
}

function inWords(method: DaemonMethod, site: SiteRow | null): string {
  return `${DAEMON_METHODS[method].did}${site ? ` for ${site.name}` : ''}.`;
}

/** The site that the input names, or else the one that what was answered belongs to. */
function siteOf(workspace: WorkspaceStore, input: unknown, answer: unknown): SiteRow | null {
  const { siteUid, slug } = (input ?? {}) as Fields;
  if (typeof slug === 'string' && !siteUid) return getSiteBySlug(workspace, slug);
  const uid = siteUid ?? [answer, ...Object.values(answer ?? {})].map(ownerOf).find((found) => found);
  return typeof uid === 'string' ? getSiteIncludingHidden(workspace, uid) : null;
}

function ownerOf(record: unknown): unknown {
  const { siteUid, site_uid } = (record ?? {}) as Fields;
  return siteUid ?? site_uid;
}

function problem(error: unknown): Fields {
  if (!(error instanceof AppError)) return { code: 'internal' };
  const { code, details } = error;
  return { code, ...(details.reason === 'grant_missing' && { requiredGrant: details.grant }) };
}
