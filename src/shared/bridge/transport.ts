import { PRODUCT_SLUG } from '#shared/brand.ts';
import type { FailureEnvelope } from '#shared/errors/app-error.ts';
import type { BridgeCall, BridgeEventMessage, BridgeInput, BridgeResult } from './bridge-types.ts';

/** The name of the window's one bridge object. */
export const BRIDGE_GLOBAL = PRODUCT_SLUG;
export const INVOKE_CHANNEL = `${PRODUCT_SLUG}:invoke` as const;
export const EVENT_CHANNEL = `${PRODUCT_SLUG}:event` as const;

export type ResultEnvelope<Data> = { ok: true; data: Data } | FailureEnvelope;

/** All that the window can reach outside itself. */
export interface BridgeObject {
  invoke<Name extends BridgeCall>(
    name: Name,
    input: BridgeInput<Name>,
  ): Promise<ResultEnvelope<BridgeResult<Name>>>;
  /** Answers how to stop listening. */
  on(listener: (message: BridgeEventMessage) => void): () => void;
}
