import { useState } from 'react';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { useSteadyFirst } from '../../../../navigation/use-steady-first.ts';
import type { LaneId } from '../order-words.ts';

interface Choice {
  lane: LaneId;
  /** Stays while its order is in another lane, and wins again once that is listed. */
  orderId: string | null;
}

/** Which lane is shown, and which of its orders. */
export function useOrderChoice(orders: readonly WorkOrderItem[] = []) {
  const [{ lane, orderId }, setChoice] = useState<Choice>({ lane: 'all', orderId: null });
  const listIn = (wanted: LaneId) => orders.filter(({ status }) => wanted === 'all' || status === wanted);
  const listed = listIn(lane);
  // Whatever an agent does with another order moves that up in the list.
  const first = useSteadyFirst(listed.map(({ id }) => id));
  const find = (wanted: string | null) => listed.find(({ id }) => id === wanted);
  return {
    lane,
    listed,
    orderId,
    selected: find(orderId) ?? find(first),
    select: (id: string) => setChoice((before) => ({ ...before, orderId: id })),
    /** Whatever lane the order is in */
    show: (id: string) => setChoice({ lane: 'all', orderId: id }),
    chooseLane: (next: LaneId) =>
      setChoice({ lane: next, orderId: next === 'all' ? orderId : (listIn(next)[0]?.id ?? null) }),
  };
}
export type OrderChoice = ReturnType<typeof useOrderChoice>;
