import { expect, test } from 'vitest';
import { saveWorkOrderEvent } from '#engine/storage/control/work-order-events.ts';
import { claimWorkOrder } from '#engine/storage/workspace/work-order-claims.ts';
import { updateWorkOrderStatus } from '#engine/storage/workspace/work-order-progress.ts';
import { createWorkOrder, type WorkOrderStatus } from '#engine/storage/workspace/work-orders.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test.each<{ asked: WorkOrderStatus; hours: number; order: Partial<Record<string, unknown>> }>([
  { asked: 'needs_input', hours: 1, order: { status: 'claimed', claimed_by_agent: 'agent' } },
  { asked: 'needs_input', hours: 5, order: { status: 'ready', claimed_by_agent: null } },
  // The agent has gone on without the answer.
  { asked: 'submitted', hours: 1, order: { status: 'submitted', claimed_by_agent: 'agent' } },
])(
  'a question asked in $asked and answered after $hours hours: $order',
  async ({ asked, hours, order: expected }) => {
    const world = await startWorld({ dueTasks: [] });
    const { ask } = await askBridge(world);
    const { workspace, control } = world.service.context.stores;
    const siteUid = siteIn(workspace);
    const order = { siteUid, kind: 'page_refresh', title: 'Prices', playbookSlug: 'page-refresh' } as const;
    const { id } = createWorkOrder(workspace, { ...order, briefMd: '', status: 'ready' });
    claimWorkOrder(workspace, id, 'agent');
    const question = saveWorkOrderEvent(control, {
      ...{ workOrderId: id, siteUid, kind: 'ask', actor: 'agent:1', now: isoUtcNow() },
      body: { question: 'With GST?' },
    });
    updateWorkOrderStatus(workspace, id, { status: asked });
    const questions = async () =>
      (await ask('inbox.list', {})).items.filter(({ kind }) => kind === 'work_order_question');
    expect(await questions()).toMatchObject([
      {
        key: `work-order-question:${id}:${question.id}`,
        detail: 'With GST?',
        action: { command: 'answer_question', target: { lens: 'work_orders', focus: `work-order:${id}` } },
      },
    ]);

    await world.clock.sleep(hours * HOUR_MS);
    const answer = { id, eventId: question.id, answer: ' Yes, always. ' };
    await expect(ask('workOrders.answer', { ...answer, eventId: 'another' })).rejects.toMatchObject({
      code: 'conflict',
    });
    await expect(ask('workOrders.answer', { ...answer, answer: ' ' })).rejects.toMatchObject({
      code: 'invalid_input',
    });
    expect(await ask('workOrders.answer', answer)).toMatchObject({
      workOrder: { ...expected, target_urls: [], claim_audit: null },
      event: { kind: 'answer', actor: 'owner', body: { answer: 'Yes, always.' } },
    });
    expect(await questions()).toEqual([]);
    await expect(ask('workOrders.answer', answer)).rejects.toMatchObject({ code: 'conflict' });
  },
);
