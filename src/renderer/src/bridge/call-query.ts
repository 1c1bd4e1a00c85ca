import type { BridgeCall, BridgeInput, BridgeResult } from '#bridge/bridge-types.ts';
import { BridgeError } from './bridge-error.ts';
import { getConnection, subscribeConnection } from './connection.ts';
import { invoke } from './invoke.ts';
import { Listeners } from './listeners.ts';
import { recall, remember } from './response-cache.ts';

export interface QueryState<Data> {
  /** The last good answer, also while it is read again and after a later failure. */
  data?: Data;
  readAt?: Date;
  /** Never set because the service is away: the window says that once. */
  error?: BridgeError;
  loading: boolean;
  /** The service has been away since: what is shown may be out of date. */
  stale: boolean;
}

/** One read of a bridge call, kept fresh for whoever shows it. */
export class CallQuery<Name extends BridgeCall> {
  readonly #name: Name;
  readonly #inputText: string;
  readonly #requestKey: string;
  readonly #changes = new Listeners();
  #state: QueryState<BridgeResult<Name>>;
  /** Counts the loads. Only the answer to the last one is shown. */
  #lastLoad = 0;
  #isRunning = false;
  #isRefreshQueued = false;

  /** The input as JSON text: two queries are the same when their texts are. */
  constructor(name: Name, inputText: string) {
    this.#name = name;
    this.#inputText = inputText;
    this.#requestKey = `${name}|${inputText}`;
    const isAway = getConnection().phase !== 'online';
    this.#state = { ...(isAway && this.#kept()), loading: true, stale: isAway };
  }

  readonly getState = () => this.#state;

  /** Reads for as long as somebody listens. */
  readonly subscribe = (listener: () => void) => {
    const leave = [this.#changes.add(listener), subscribeConnection(() => this.#followConnection())];
    this.reload();
    return () => {
      for (const stop of leave) stop();
      this.#lastLoad++;
    };
  };

  /** Reads at once, whatever is under way. */
  readonly reload = () => void this.#load();

  /** Reads again, after the read that is under way: however often it is asked for meanwhile, once. */
  readonly refresh = () => {
    if (this.#isRunning) this.#isRefreshQueued = true;
    else this.reload();
  };

  async #load(): Promise<void> {
    const load = ++this.#lastLoad;
    this.#isRunning = true;
    this.#isRefreshQueued = false;
    if (!this.#state.loading) this.#change({ ...this.#state, loading: true });
    const state = await this.#read();
    if (load !== this.#lastLoad) return;
    this.#isRunning = false;
    this.#change(state);
    if (this.#isRefreshQueued) this.reload();
  }

  async #read(): Promise<QueryState<BridgeResult<Name>>> {
    try {
      const input: BridgeInput<Name> = JSON.parse(this.#inputText);
      const data = await invoke(this.#name, input);
      return { data, readAt: remember(this.#requestKey, data).readAt, loading: false, stale: false };
    } catch (thrown) {
      const error = this.#asBridgeError(thrown);
      const { data, readAt } = this.#state;
      const held = data === undefined ? {} : { data, readAt };
      if (!error.offline) return { ...held, error, loading: false, stale: false };
      const shown = data === undefined ? this.#kept() : held;
      return { ...shown, loading: shown === undefined, stale: true };
    }
  }

  #asBridgeError(thrown: unknown): BridgeError {
    if (thrown instanceof BridgeError) return thrown;
    const message = thrown instanceof Error ? thrown.message : String(thrown);
    return new BridgeError(this.#name, { code: 'internal', message });
  }

  #kept() {
    return recall(this.#requestKey) as { data: BridgeResult<Name>; readAt: Date } | undefined;
  }

  #followConnection(): void {
    const isAway = getConnection().phase !== 'online';
    if (isAway && !this.#state.stale) this.#change({ ...this.#state, stale: true });
    if (!isAway && this.#state.stale) this.refresh();
  }

  #change(state: QueryState<BridgeResult<Name>>): void {
    this.#state = state;
    this.#changes.call();
  }
}
