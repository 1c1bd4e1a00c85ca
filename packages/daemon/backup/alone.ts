import { Slots } from '../jobs/slots.ts';

const turn = new Slots(1);

/** The stores stay as they are while they are copied: nothing is cleared away, and no second backup is made. */
export function alone<Result>(work: () => Promise<Result>): Promise<Result> {
  return turn.take(work);
}
