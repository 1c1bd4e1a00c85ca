import type { BridgeAnswer, BridgeCall, BridgeRequest } from '#bridge/bridge-types.ts';
import { noInput } from '#bridge/building-blocks.ts';
import { calls } from '#bridge/contract.ts';
import type { DaemonInput, DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

type SharedName = BridgeCall & DaemonMethod;

/** A method that takes nothing refuses even an empty record. */
type Sent<Name extends SharedName> =
  BridgeRequest<Name> extends Record<string, never> ? undefined : BridgeRequest<Name>;

/** The calls whose method of the same name answers what the window may see, and takes what it sends. */
type Forwardable = {
  [Name in SharedName]: [Sent<Name>, DaemonOutput<Name>] extends [DaemonInput<Name>, BridgeAnswer<Name>]
    ? Name
    : never;
}[SharedName];

/** Where waiting differs from the connector's own rule. */
const TIMEOUTS_MS: { [Name in SharedName]?: number } = {
  'alerts.testDesktop': 60_000,
  // The service itself waits up to a minute for the other end.
  'alerts.testWebhook': 90_000,
  // Its commits may have to be fetched.
  'workOrders.submit': 300_000,
  // Long histories of many sites, on a slow disk.
  'releases.scanGit': 600_000,
};

/**
 * For the calls that go to the service as they are: all that have no handler of their own. The dispatcher keeps back what
 * the contract doesn't name.
 */
export function forwardedHandlers(daemon: Daemon): Pick<AppHandlers, Forwardable> {
  const forward = (name: Forwardable, input: unknown) =>
    daemon.call(name, input as DaemonInput<Forwardable>, TIMEOUTS_MS[name]);
  const handlers = Object.entries(calls).map(([name, { input }]) => [
    name,
    (request: unknown) => forward(name as Forwardable, input === noInput ? undefined : request),
  ]);
  return Object.fromEntries(handlers);
}
