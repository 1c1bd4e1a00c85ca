/*
 * Switches between two views of a site's work orders: the desk, where they are written and
 * bundled, and the trail, which follows one of them. Requests from elsewhere arrive through the
 * workspace, as a focus, a kept verification order or a kept draft, and layout effects turn them
 * into local state. Both views share one order choice, so an order picked in the trail is also the
 * one chosen on the desk. The desk stays mounted while hidden, whereas the trail is mounted anew
 * whenever it is shown.
 */
import { GitPullRequestArrow, Plus, RefreshCw } from 'lucide-react';
import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useNotices } from '../../../acts/notices.ts';
import { Button, IconButton } from '../../../components/pieces/button.tsx';
import { Choice } from '../../../components/pieces/choice.tsx';
import { useSite } from '../../../components/site/site-queries.ts';
import { revealFocus } from '../../../navigation/reveal-focus.ts';
import type { LensProps } from '../lenses.ts';
import { useWorkspace } from '../workspace.ts';
import { CreateWorkOrderForm } from './create/create-work-order-form.tsx';
import { EMPTY_ORDER, orderFromDraft } from './create/new-order.ts';
import { OrderDesk } from './order-desk.tsx';
import { useInspections, useWorkOrders } from './order-queries.ts';
import { useOrderChoice } from './queue/use-order-choice.ts';
import { BundlePreview } from './release/bundle-preview.tsx';
import { useBundle } from './release/use-bundle.ts';
import { VerificationTrail } from './trail/verification-trail.tsx';
import styles from './work-orders-lens.module.css';

const VIEWS = [
  { value: 'orders', label: 'Work orders' },
  { value: 'trail', label: 'Verification trail' },
] as const;
/**
 * Derived from `VIEWS`, so an option added there widens the state's type as well.
 */
type View = (typeof VIEWS)[number]['value'];

/** The site's changes for coding agents: written here, and followed here until it is known whether they worked. */
export function WorkOrdersLens({ siteUid }: LensProps) {
  const { kept, keep, workflowFocus, focusNonce } = useWorkspace();
  const { workOrderDraft, verificationOrder } = kept;
  const [view, setView] = useState<View>('orders');
  // Held here and not in the form, because closing the form unmounts it. What was typed is there
  // again when it reopens.
  const [newOrder, setNewOrder] = useState(EMPTY_ORDER);
  const [isWriting, setIsWriting] = useState(false);
  const query = useWorkOrders(siteUid);
  const inspections = useInspections(siteUid);
  const choice = useOrderChoice(query.data?.workOrders);
  const bundle = useBundle(siteUid, choice.selected?.id);
  // False until the site has been read, so the bundle button appears only after that.
  const hasRepo = useSite(siteUid).data?.has_repo ?? false;
  const notices = useNotices();

  // An effect event, so that it reads the current choice and kept values without these having to
  // trigger it. It runs on mount and when the focus or its nonce changes; the nonce lets the same
  // focus be asked for twice.
  const showAsked = useEffectEvent(() => {
    // The id that follows "work-order:"
    const [, asked] = workflowFocus?.split(inboxFocus.workOrder('')) ?? [];
    // A kept verification order wins over the one in the focus. An empty one chooses nothing
    // itself, so the focus can still supply the id.
    const order = verificationOrder || asked;
    if (order) choice.show(order);
    // Compared with null, not tested for truth: an empty `verificationOrder` still asks for the
    // trail, just without an order.
    const isTrail = verificationOrder !== null || workflowFocus === 'verification-trail';
    // A focus that names neither an order nor the trail leaves the view as it is.
    if (isTrail || asked) setView(isTrail ? 'trail' : 'orders');
  });
  // Before it is painted, so that nothing else flashes up.
  useLayoutEffect(() => showAsked(), [workflowFocus, focusNonce]);

  const takeDraft = useEffectEvent(() => {
    if (!workOrderDraft) return;
    setNewOrder(orderFromDraft(workOrderDraft));
    setIsWriting(true);
    setView('orders');
    // `kept` outlives this lens, so a draft left there would be taken again on the next mount and
    // overwrite the form. Clearing it runs the effect once more, which the null check above ends.
    keep({ workOrderDraft: null });
  });
  useLayoutEffect(() => takeDraft(), [workOrderDraft]);

  // What was said in one view is over with it. An act that ends later says so wherever its owner is by then.
  useLayoutEffect(() => () => notices.clear(), [notices, view]);

  // The way from the trail back to the desk. The focus name comes from the same helper whose
  // prefix `showAsked` splits off.
  function openOrder(id: string) {
    choice.show(id);
    setView('orders');
    revealFocus(inboxFocus.workOrder(id));
  }

  return (
    <div className={styles.lens}>
      <div className={styles.bar}>
        <Choice
          label="Work order view"
          size="large"
          options={VIEWS}
          value={view}
          onChange={setView}
          data-offline-ok=""
        />
        {view === 'orders' && (
          <div className={styles.acts}>
            <Button icon={Plus} aria-expanded={isWriting} onClick={() => setIsWriting(!isWriting)}>
              Create Work Order
            </Button>
            {hasRepo && (
              <Button
                icon={GitPullRequestArrow}
                disabled={bundle.isBusy || !bundle.canBundle}
                onClick={bundle.preview}
              >
                Bundle Release PR{bundle.ticked.length > 0 && ` (${bundle.ticked.length})`}
              </Button>
            )}
            <IconButton
              icon={RefreshCw}
              label="Reload work orders"
              onClick={() => {
                // The inspections' result is not used in this component; they are held here so
                // that one button reloads them together with the orders.
                query.reload();
                inspections.reload();
              }}
            />
          </div>
        )}
      </div>
      {/* Stays while the trail is shown, so that it comes back as it was left. */}
      <div className={styles.orders} hidden={view !== 'orders'}>
        <BundlePreview bundle={bundle} />
        {isWriting && (
          <CreateWorkOrderForm
            siteUid={siteUid}
            order={newOrder}
            onChange={setNewOrder}
            onCreated={(id) => {
              // Creating also chooses the new order, while `onClose` leaves the choice alone.
              setIsWriting(false);
              choice.show(id);
            }}
            onClose={() => setIsWriting(false)}
          />
        )}
        <OrderDesk query={query} choice={choice} bundle={bundle} hasRepo={hasRepo} />
      </div>
      {view === 'trail' && (
        <VerificationTrail
          siteUid={siteUid}
          selectedId={choice.orderId}
          onSelect={choice.show}
          onOpenOrder={openOrder}
        />
      )}
    </div>
  );
}
