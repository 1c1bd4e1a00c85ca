import type { BridgeCall, BridgeInput, BridgeResult } from '#bridge/bridge-types.ts';
import { BridgeError } from './bridge-error.ts';
import { on } from './bridge-events.ts';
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

/** The service tells of one change in several events, some milliseconds apart. */
const ONE_CHANGE_MS = 50;
/** Some answers depend on the time. Whoever opens them later has them read again. */
const FRESH_MS = 60_000;

/** One read of a bridge call, kept fresh for all who show it. They find it by `sharedQuery`. */
export class CallQuery<Name extends BridgeCall> {
  readonly #name: Name;
  readonly #inputText: string;
  readonly #requestKey: string;
  readonly #onUnused: () => void;
  readonly #changes = new Listeners();
  #stopFollowing: (() => void)[] = [];
  #state: QueryState<BridgeResult<Name>>;
  /** Counts the loads. Only the answer to the last one is shown. */
  #lastLoad = 0;
  #isRunning = false;
  #isRefreshQueued = false;
  #refreshTimer: ReturnType<typeof setTimeout> | undefined;
  /** The service has told of a change since the last read began, of whatever kind. */
  #hasNews = false;

  /** The input as JSON text: two queries are the same when their texts are. */
  constructor(name: Name, inputText: string, onUnused: () => void) {
    this.#name = name;
    this.#inputText = inputText;
    this.#onUnused = onUnused;
    this.#requestKey = `${name}|${inputText}`;
    const isAway = getConnection().phase !== 'online';
    this.#state = { ...(isAway && this.#kept()), loading: true, stale: isAway };
  }

  readonly getState = () => this.#state;

  /** Reads for as long as somebody listens. Who comes later shares what has just been read. */
  readonly subscribe = (listener: () => void) => {
    const isFirst = this.#changes.size === 0;
    const leave = this.#changes.add(listener);
    if (isFirst) this.#follow();
    if (isFirst) this.reload();
    // What is being read may already be out of date for this listener, whatever the others follow.
    else if (this.#isRunning) this.#isRefreshQueued ||= this.#hasNews;
    else if (!this.#isFresh()) this.reload();
    return () => {
      leave();
      if (this.#changes.size === 0) this.#rest();
    };
  };

  /** Reads at once, whatever is under way. */
  readonly reload = () => void this.#load();

  /** Shows at once what another call has answered of the same. */
  readonly show = (data: BridgeResult<Name>) => {
    this.#change({ ...this.#answered(data), loading: this.#isRunning });
    // What is being read may be from before.
    if (this.#isRunning) this.reload();
  };

  /** Reads again after a change, and after the read that is under way: once for all that is told of it. */
  readonly refresh = () => {
    this.#refreshTimer ??= setTimeout(() => this.#readAgain(), ONE_CHANGE_MS);
  };

  #readAgain(): void {
    this.#refreshTimer = undefined;
    if (this.#isRunning) this.#isRefreshQueued = true;
    else this.reload();
  }

  #follow(): void {
    this.#stopFollowing = [
      subscribeConnection(() => this.#followConnection()),
      on('daemon.event', ({ type }) => {
        if (type === 'invalidate') this.#hasNews = true;
      }),
    ];
  }

  #rest(): void {
    for (const stop of this.#stopFollowing) stop();
    this.#lastLoad++;
    this.#isRunning = false;
    this.#dropRefresh();
    // A component that takes the place of another one listens in the same turn.
    queueMicrotask(() => this.#changes.size === 0 && this.#onUnused());
  }

  #isFresh(): boolean {
    const { readAt, error, stale } = this.#state;
    const isRecent = readAt !== undefined && Date.now() - readAt.getTime() < FRESH_MS;
    return isRecent && !error && !stale && !this.#hasNews;
  }

  #dropRefresh(): void {
    clearTimeout(this.#refreshTimer);
    this.#refreshTimer = undefined;
    this.#isRefreshQueued = false;
  }

  async #load(): Promise<void> {
    const load = ++this.#lastLoad;
    this.#isRunning = true;
    this.#hasNews = false;
    this.#dropRefresh();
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
      return this.#answered(await invoke(this.#name, input));
    } catch (thrown) {
      const error = this.#asBridgeError(thrown);
      const { data, readAt } = this.#state;
      const held = data === undefined ? {} : { data, readAt };
      if (!error.offline) return { ...held, error, loading: false, stale: false };
      const shown = data === undefined ? this.#kept() : held;
      return { ...shown, loading: shown === undefined, stale: true };
    }
  }

  #answered(data: BridgeResult<Name>): QueryState<BridgeResult<Name>> {
    return { data, readAt: remember(this.#requestKey, data).readAt, loading: false, stale: false };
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
    if (!isAway && this.#state.stale) this.#readAgain();
  }

  #change(state: QueryState<BridgeResult<Name>>): void {
    this.#state = state;
    this.#changes.call();
  }
}
