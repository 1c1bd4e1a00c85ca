/*
 * Shows the evidence gathered for one work order and lets the owner pick which. `useTrail` makes
 * the calls and settles which order is active; the component draws the picker, the notices and
 * then either the evidence, a loading line or an empty state. A pick leaves through `onSelect` and
 * comes back as `selectedId`, so the choice is held by the parent. Without a choice, the trail
 * opens on an order of its own choosing and reports nothing to the parent.
 */
import { RefreshCw } from 'lucide-react';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button, IconButton } from '../../../../components/pieces/button.tsx';
import { EmptyState } from '../../../../components/pieces/section-state.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { useSteadyFirst } from '../../../../navigation/use-steady-first.ts';
import { useWorkspace } from '../../workspace.ts';
import { Evidence } from './evidence.tsx';
import { stageLabel } from './trail-steps.ts';
import styles from './verification-trail.module.css';

/**
 * Limits the first call. Whether the list was cut is worked out from the answer instead: a `total`
 * of 73 with 50 orders returned shows the hint about older ones.
 */
const MOST_ORDERS = 50;

interface VerificationTrailProps {
  siteUid: string;
  /** The order chosen in the lens */
  selectedId: string | null;
  /**
   * Not called for the empty placeholder option, which `onChange` filters out.
   */
  onSelect: (id: string) => void;
  onOpenOrder: (id: string) => void;
}

/** Follows one order from the investigation that it came from to the verdict on its release. */
export function VerificationTrail({ siteUid, selectedId, onSelect, onOpenOrder }: VerificationTrailProps) {
  const { onSelectLens } = useWorkspace();
  // `query` gathers `loading`, `stale`, `error` and `reload`, merged from both calls. Being stale
  // or failed disables the evidence but does not hide it.
  const { orders, isCut, active, ...query } = useTrail(siteUid, selectedId);
  return (
    <section className={styles.trail} aria-label="Verification trail" data-focus="verification-trail">
      <div className={styles.picker}>
        {orders.length > 0 && (
          <SelectField
            label="Work order"
            options={[
              ...(active ? [] : [{ value: '', label: 'Choose a work order' }]),
              ...orders.map((order) => ({ value: order.id, label: optionLabel(order) })),
            ]}
            value={active?.id ?? ''}
            onChange={(id) => id && onSelect(id)}
          />
        )}
        <IconButton
          icon={RefreshCw}
          label="Refresh verification trail"
          disabled={query.loading}
          onClick={query.reload}
        />
      </div>
      {isCut && (
        <p className="small muted">
          Showing recent work orders. For an older one, select it in Work orders first.
        </p>
      )}
      {query.error && <Banner tone="fail">{inWords(query.error)}</Banner>}
      {query.stale && <Banner tone="neutral">Showing saved evidence. Reconnect to record new checks.</Banner>}
      {active ? (
        <Evidence
          // Another order, merge or release begins afresh.
          key={[active.id, active.mergeCommit, active.release?.id, active.release?.date].join(' ')}
          order={active}
          siteUid={siteUid}
          disabled={query.stale || query.error !== undefined}
          onOpenOrder={onOpenOrder}
        />
      ) : query.loading ? (
        <p className="muted">Reading verification evidence…</p>
      ) : (
        !query.error && (
          <EmptyState
            title={selectedId ? 'Work order unavailable' : 'No work orders yet'}
            action={
              <Button size="small" data-offline-ok="" onClick={() => onSelectLens('investigation')}>
                Open investigation
              </Button>
            }
          >
            Open a page in Investigation to draft a work order with its original click figures.
          </EmptyState>
        )
      )}
    </section>
  );
}

/** The recent orders, and the chosen one when it is older. */
function useTrail(siteUid: string, selectedId: string | null) {
  // Shared by both calls, so that the recent list and the single older order answer to the same
  // domains.
  const changes = { siteUid, invalidateDomains: ['work_orders', 'timeline', 'runs', 'sites'] } as const;
  const recent = useCall('site.verificationTrail', { siteUid, limit: MOST_ORDERS }, changes);
  const listed = recent.data?.orders;
  // Stays false until the recent list has arrived, so the second call is not enabled merely
  // because the first is still under way.
  const isOlder = Boolean(selectedId && listed && !listed.some(({ id }) => id === selectedId));
  const older = useCall(
    'site.verificationTrail',
    { siteUid, ...(selectedId && { workOrderId: selectedId }) },
    { ...changes, enabled: isOlder },
  );
  // The older order goes first. Checking `isOlder` again keeps it from standing twice once the
  // recent list contains it.
  const orders = [...(isOlder ? (older.data?.orders ?? []) : []), ...(listed ?? [])];
  // Prefers an order that has a deployment or can be confirmed. With A having neither and B
  // confirmable, B opens although A is listed first; if no order qualifies, A does.
  const opening = orders.find(({ deployment, canConfirm }) => deployment || canConfirm) ?? orders[0];
  // The opening id is put ahead of the full list and so occurs twice: for A and B with B opening,
  // the hook gets [B, A, B]. With no orders it gets undefined.
  const first = useSteadyFirst(opening && [opening, ...orders].map(({ id }) => id));
  // A chosen id that neither call returned leaves `active` undefined instead of falling back to
  // `first`; that leads to the "Work order unavailable" title.
  return {
    orders,
    isCut: recent.data !== undefined && recent.data.total > recent.data.orders.length,
    active: orders.find(({ id }) => id === (selectedId ?? first)),
    loading: recent.loading || older.loading,
    stale: recent.stale || older.stale,
    error: recent.error ?? older.error,
    reload() {
      recent.reload();
      older.reload();
    },
  };
}

/**
 * Empty parts are dropped before joining, so an order without targets gets "title · stage" and no
 * doubled separator.
 */
function optionLabel(order: TrailOrder): string {
  return [order.title, order.targets[0], stageLabel(order)].filter(Boolean).join(' · ');
}
