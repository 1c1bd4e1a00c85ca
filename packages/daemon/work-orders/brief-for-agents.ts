import { listWorkOrderEvents, workOrderEvent } from '#engine/storage/control/work-order-events.ts';
import { listSiteDecisions } from '#engine/storage/workspace/site-decisions.ts';
import { isMadeByAgent } from '#engine/storage/workspace/work-order-makers.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { cutText } from '#shared/cut-text.ts';
import { isOwnersDecision } from '#shared/is-owners-decision.ts';
import { asItReads, inOneLine } from '#shared/unseen-characters.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { acceptanceChecks, usualChecks } from './add-work-order.ts';

/** So much of a question the Inbox shows. What the owner may not have read is no part of what was answered. */
export const LONGEST_QUESTION = 1_000;
/** The titles say what holds, so they all come, and only the reasons of the newest decisions. */
const ROOM_FOR_REASONS = 10_000;

/**
 * An order's own brief, with what the owner has answered about it and decided for the whole site. What agents wrote is
 * quoted, so that none of it can pass for the owner's word.
 */
export function briefForAgents({ stores }: Stored, order: WorkOrderRow): string {
  const { brief_md: own } = order;
  const byAgent = `An agent made this Work Order${own ? `, and wrote:\n${quoted(own)}` : '.'}`;
  const brief = isMadeByAgent(stores.workspace, order) ? byAgent : own;
  return [brief, ...answered(stores, order), ...decided(stores, order)].filter(Boolean).join('\n\n');
}

/** What the work has to meet. */
export function checksForAgents({ stores }: Stored, order: WorkOrderRow): string[] {
  const checks = acceptanceChecks(order);
  if (!isMadeByAgent(stores.workspace, order)) return checks;
  const usual = usualChecks(order.kind);
  return checks.map((check) => (usual.includes(check) ? check : `An agent wrote: ${inOneLine(check)}`));
}

function answered({ control }: ServiceContext['stores'], { id }: WorkOrderRow): string[] {
  const events = listWorkOrderEvents(control, id).map(workOrderEvent);
  const questions = new Map(events.map((event) => [event.id, String(event.body.question ?? '')]));
  return events
    .filter(({ kind }) => kind === 'answer')
    .flatMap(({ body }) => [
      `An agent asked:\n${quoted(cutText(questions.get(String(body.questionId)) ?? '', LONGEST_QUESTION))}`,
      `The owner answered:\n${quoted(String(body.answer))}`,
    ]);
}

function quoted(text: string): string {
  return asItReads(text).replace(/^/gm, '> ');
}

function decided({ workspace }: ServiceContext['stores'], { site_uid: siteUid }: WorkOrderRow): string[] {
  const decisions = listSiteDecisions(workspace, siteUid).filter(
    (decision) => decision.status === 'active' && isOwnersDecision(decision),
  );
  let room = ROOM_FOR_REASONS;
  const lines = decisions.map(({ category, title, rationale }) => {
    const decision = `- ${inOneLine(title)} (${inOneLine(category)})`;
    const reason = inOneLine(rationale);
    room -= reason.length;
    return room < 0 ? decision : `${decision}: ${reason}`;
  });
  return lines.length === 0
    ? []
    : [`The owner has decided for the whole site, and no work may reverse it:\n${lines.join('\n')}`];
}
