import type { z } from 'zod';
import type { calls, events } from './contract.ts';

/** What the contract says, as types only: the window builds on these and loads no schema. */

type Calls = typeof calls;
type Events = typeof events;

export type BridgeCall = keyof Calls;
/** What the window sends: a field with a default may be left out. */
export type BridgeInput<Name extends BridgeCall> = z.input<Calls[Name]['input']>;
/** What the handler receives: defaults are filled in. */
export type BridgeRequest<Name extends BridgeCall> = z.output<Calls[Name]['input']>;
/** What the handler answers: a field with a default may be left out. */
export type BridgeAnswer<Name extends BridgeCall> = z.input<Calls[Name]['output']>;
/** What the window receives: defaults are filled in. */
export type BridgeResult<Name extends BridgeCall> = z.output<Calls[Name]['output']>;

/** One handler for each call: a table in which one is missing, misspelt or misshapen does not compile. */
export type BridgeHandlers = {
  [Name in BridgeCall]: (input: BridgeRequest<Name>) => Promise<BridgeAnswer<Name>>;
};

export type BridgeEvent = keyof Events;
export type BridgePayload<Name extends BridgeEvent> = z.output<Events[Name]['payload']>;
export type BridgeEventMessage = {
  [Name in BridgeEvent]: { name: Name; payload: BridgePayload<Name> };
}[BridgeEvent];
