import { listSites } from '#engine/storage/workspace/sites.ts';
import { countWorkOrders, listWorkOrders } from '#engine/storage/workspace/work-orders.ts';
import { actorOf } from '../caller.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { requireSite } from '../sites/require-site.ts';
import { addWorkOrder } from '../work-orders/add-work-order.ts';
import { answerQuestion } from '../work-orders/answer-question.ts';
import { claimOrder } from '../work-orders/claim-order.ts';
import { makerNote } from '../work-orders/maker-note.ts';
import { askOwner, attachPr, cancelOrder, limitScope } from '../work-orders/order-acts.ts';
import { bundleOrders } from '../work-orders/shipping/bundle-orders.ts';
import { lookAtBranch } from '../work-orders/shipping/checked-branches.ts';
import { confirmDeployment } from '../work-orders/shipping/confirm-deployment.ts';
import { exportBrief } from '../work-orders/shipping/export-brief.ts';
import { markMerged } from '../work-orders/shipping/mark-merged.ts';
import { readSubmission } from '../work-orders/submission/read-submission.ts';
import { submitOrder } from '../work-orders/submission/submit-order.ts';
import { waitForOrder } from '../work-orders/wait-for-order.ts';
import { workOrderPackage } from '../work-orders/work-order-package.ts';

/** More than a site ever has, since the window counts the orders that it is given. */
const ALL_ORDERS = 1000;

export const workOrderHandlers = {
  'workOrders.list': ({ siteUid, status, limit = ALL_ORDERS } = {}, { stores: { workspace } }, caller) => {
    const sites = siteUid ? [requireSite(workspace, { siteUid })] : listSites(workspace);
    const listed = new Set(sites.map(({ site_uid }) => site_uid));
    const hasRoom = roomInAnswer();
    const workOrders = listWorkOrders(workspace, {
      siteUid,
      status,
      limit,
      claimableFirst: caller.role !== 'owner',
      fits: (order) => listed.has(order.site_uid) && hasRoom(order),
    });
    const total = countWorkOrders(workspace, { siteUid, status });
    return { workOrders, ...(total > workOrders.length && { total }) };
  },
  'workOrders.get': ({ id }, service) => ({ package: workOrderPackage(service, id) }),
  'workOrders.create': (order, service, caller) => addWorkOrder(service, order, caller),
  'workOrders.claim': (request, service, caller) => claimOrder(service, request, caller),
  'workOrders.submit': (work, service, caller) => submitOrder(service, work, caller),
  'workOrders.submission': async ({ id, withBranch }, service, caller) => {
    const branch = withBranch ? await lookAtBranch(service, id) : {};
    const note = caller.role === 'owner' ? makerNote(service.stores.workspace, id) : null;
    return {
      ...readSubmission(service, id),
      ...branch,
      ...(note && { makerNote: note }),
    };
  },
  'workOrders.wait': (wait, service) => waitForOrder(service, wait),
  'workOrders.ask': (question, service, caller) => askOwner(service, question, caller),
  'workOrders.attachPr': (request, service, caller) => attachPr(service, request, caller),
  'workOrders.cancel': (request, service, caller) => cancelOrder(service, request, caller),
  'workOrders.setScope': (scope, service) => limitScope(service, scope),
  'workOrders.bundlePr': (orders, service) => bundleOrders(service, orders),
  'workOrders.exportBrief': (order, service, caller) => exportBrief(service, order, caller),
  'workOrders.markMerged': (merge, service) => markMerged(service, merge),
  'workOrders.confirmDeployment': (deployment, service) => confirmDeployment(service, deployment),
  'workOrders.answer': (input, service, caller) => answerQuestion(service, input, actorOf(caller)),
} satisfies Partial<Handlers>;
