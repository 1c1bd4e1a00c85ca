import type { MouseEvent } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import type { CallAnswer } from '../../../../bridge/use-call.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { KeyCap } from '../../../../components/pieces/key-cap.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { claimFlagLabel, FINISHED, statusMeta } from '../order-words.ts';
import type { OrderChoice } from './use-order-choice.ts';
import styles from './work-order-queue.module.css';

interface WorkOrderQueueProps {
  query: Pick<CallAnswer<BridgeResult<'workOrders.list'>>, 'data' | 'error'>;
  choice: OrderChoice;
  /** The ids of what goes into the next release */
  ticked: readonly string[];
  onTick: (id: string) => void;
}

/** The orders of a lane. What waits for the owner stands out, what is finished steps back. */
export function WorkOrderQueue({ query, choice, ticked, onTick }: WorkOrderQueueProps) {
  const { listed, selected, select } = choice;
  const { workOrders = [], total = workOrders.length } = query.data ?? {};
  const isCut = total > workOrders.length;
  return (
    <section className={styles.queue} aria-label="Work Order queue">
      <header>
        <h2 className="head">Queue{query.data !== undefined && ` (${formatInt(listed.length)})`}</h2>
        <span className="small muted">{formatInt(ticked.length)} selected for PR</span>
      </header>
      <div className={styles.scroller}>
        <table className={styles.table} aria-label="Work Order queue" data-cut={isCut || undefined}>
          <thead>
            <tr>
              <th scope="col">
                <span className="unseen">Select</span>
              </th>
              <th scope="col">Work Order</th>
              <th scope="col">Status</th>
              <th scope="col">Claims</th>
            </tr>
          </thead>
          <tbody>
            {listed.map((order) => (
              <OrderRow
                key={order.id}
                order={order}
                isSelected={order === selected}
                isTicked={ticked.includes(order.id)}
                onSelect={() => select(order.id)}
                onTick={() => onTick(order.id)}
              />
            ))}
            {listed.length === 0 && (
              <tr className={styles.instead}>
                <td colSpan={4}>{whyEmpty(query)}</td>
              </tr>
            )}
          </tbody>
        </table>
      </div>
      {isCut && (
        <p className="small muted">
          {formatInt(total - workOrders.length)} of the site's {plural(total, 'order')} are left out, finished
          ones first.
        </p>
      )}
    </section>
  );
}

function whyEmpty({ data, error }: WorkOrderQueueProps['query']) {
  if (data === undefined) return error ? 'The work orders could not be read.' : 'Loading the work orders…';
  return (
    <>
      No Work Orders in this lane. Click <b className="strong">Create Work Order</b> or press{' '}
      <KeyCap>w</KeyCap> on any opportunity.
    </>
  );
}

interface OrderRowProps {
  order: WorkOrderItem;
  isSelected: boolean;
  isTicked: boolean;
  onSelect: () => void;
  onTick: () => void;
}

function OrderRow({ order, isSelected, isTicked, onSelect, onTick }: OrderRowProps) {
  const { id, title, status, playbook_slug: playbook, target_urls: targets } = order;
  function selectUnlessTicked({ target }: MouseEvent) {
    if (!(target instanceof HTMLInputElement)) onSelect();
  }
  return (
    <tr
      aria-selected={isSelected}
      data-focus={inboxFocus.workOrder(id)}
      data-weight={status === 'needs_input' ? 'asks' : FINISHED.has(status) ? 'over' : undefined}
      onClick={selectUnlessTicked}
    >
      <td>
        <input
          type="checkbox"
          aria-label={`Select ${title} for Release PR bundle`}
          checked={isTicked}
          onChange={onTick}
        />
      </td>
      <td>
        <button
          type="button"
          className={`clip ${styles.name}`}
          data-offline-ok=""
          {...tip(title, title)}
          onClick={onSelect}
        >
          {title}
        </button>
        <span className="small muted">
          {playbook}.md · {plural(targets.length, 'URL')}
        </span>
      </td>
      <td>
        <StatusBadge {...statusMeta(status)} />
      </td>
      <td>
        <Claims audit={order.claim_audit} />
      </td>
    </tr>
  );
}

function Claims({ audit }: { audit: WorkOrderItem['claim_audit'] }) {
  if (!audit) return <NullValue reason="No submission audited yet" kind="pending" />;
  const { passed, unverifiedCount, verifiedCount, findings } = audit;
  if (passed && unverifiedCount === 0) return <StatusBadge tone="pass" label={`${verifiedCount} ok`} />;
  const isWrong = findings.some(({ status }) => status === 'mismatch');
  return <StatusBadge tone={isWrong ? 'fail' : 'warn'} label={claimFlagLabel(audit)} />;
}
