import { Turns } from '../jobs/turns.ts';

const turns = new Turns();

/**
 * One after another: on some hosts a publication is the whole site, made of all reports that are public, so two at once
 * would undo each other. Targets change in between too.
 */
export function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  return turns.take({ publishing: 1 }, work);
}
